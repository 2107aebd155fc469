import { Download } from "lucide-react";
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";

export const brings: Brings = {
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
