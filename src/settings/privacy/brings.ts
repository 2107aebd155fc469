/*
 * Adds the privacy page to the settings group "account", its code fetched by a dynamic import
 * handed to lazyPart.
 */
import { Lock } from "lucide-react";
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";

export const brings: Brings = {
  settingsPages: [
    {
      id: "privacy",
      group: "account",
      label: "privacy",
      icon: Lock,
      Page: lazyPart(async () => (await import("./PrivacyPage")).PrivacyPage),
    },
  ],
};
