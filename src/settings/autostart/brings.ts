/*
 * Adds the autostart page to the app group in the desktop app and contributes no page elsewhere;
 * its component is imported dynamically.
 */
import { Power } from "lucide-react";
import { isDesktopApp } from "@/lib/desktop";
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";

export const brings: Brings = {
  settingsPages: isDesktopApp
    ? [
        {
          id: "autostart",
          group: "app",
          label: "autostart",
          icon: Power,
          Page: lazyPart(async () => (await import("./AutostartSection")).AutostartSection),
        },
      ]
    : [],
};
