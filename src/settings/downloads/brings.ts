/*
 * Adds the downloads page to the app group of the settings and followSaves as work of its own,
 * both imported lazily.
 */
import { Download } from "lucide-react";
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";
import { lazyWork } from "@/shell/lazy-work";

export const brings: Brings = {
  work: [lazyWork(async () => (await import("./saves-at-work")).followSaves)],
  settingsPages: [
    {
      id: "downloads",
      group: "app",
      label: "downloads",
      icon: Download,
      Page: lazyPart(async () => (await import("./DownloadsSection")).DownloadsSection),
    },
  ],
};
