/*
 * Adds the bots page to the account group of the settings and imports its component lazily.
 */
import { Bot } from "lucide-react";
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";

export const brings: Brings = {
  settingsPages: [
    {
      id: "bots",
      group: "account",
      label: "bots",
      icon: Bot,
      Page: lazyPart(async () => (await import("./BotsSection")).BotsSection),
    },
  ],
};
