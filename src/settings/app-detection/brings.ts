/*
 * Adds the page of excluded programs to the app group of the settings, imported on demand.
 */
import { Gamepad2 } from "lucide-react";
import { appModeFeatures } from "@/shell/app-mode";
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";

export const brings: Brings = {
  settingsPages: [
    {
      id: "appDetection",
      group: "app",
      label: "appDetection",
      icon: Gamepad2,
      // A function, so the flag is read at each call, not once at import.
      isListed: () => appModeFeatures.get().hasGameDetection,
      Page: lazyPart(async () => (await import("./AppDetectionSection")).AppDetectionSection),
    },
  ],
};
