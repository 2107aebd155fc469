/*
 * Adds the appearance page to the app group of the settings and loads its component through a
 * dynamic import.
 */
import { Palette } from "lucide-react";
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";

export const brings: Brings = {
  settingsPages: [
    {
      id: "appearance",
      group: "app",
      label: "appearance",
      icon: Palette,
      Page: lazyPart(async () => (await import("./AppearanceSection")).AppearanceSection),
    },
  ],
};
