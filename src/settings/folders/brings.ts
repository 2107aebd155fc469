/*
 * Adds the folders page to the app group of the settings and imports its component lazily.
 */
import { Folder } from "lucide-react";
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";

export const brings: Brings = {
  settingsPages: [
    {
      id: "folders",
      group: "app",
      label: "folders",
      icon: Folder,
      Page: lazyPart(async () => (await import("./FoldersSection")).FoldersSection),
    },
  ],
};
