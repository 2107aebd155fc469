/*
 * Adds the hotkeys page to the app group of the settings and imports its component lazily.
 */
import { Keyboard } from "lucide-react";
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";

export const brings: Brings = {
  settingsPages: [
    {
      id: "hotkeys",
      group: "app",
      label: "hotkeys",
      icon: Keyboard,
      Page: lazyPart(async () => (await import("./HotkeysSection")).HotkeysSection),
    },
  ],
};
