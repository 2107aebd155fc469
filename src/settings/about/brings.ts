/*
 * Adds the "about" page to the system group of the settings and imports its component on demand.
 */
import { Info } from "lucide-react";
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";

export const brings: Brings = {
  settingsPages: [
    {
      id: "about",
      group: "system",
      label: "about",
      icon: Info,
      Page: lazyPart(async () => (await import("./AboutSection")).AboutSection),
    },
  ],
};
