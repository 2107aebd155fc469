/*
 * Adds the security page to the account group of the settings and offers the deletion banner to
 * its slot; the page's code is imported only on demand.
 */
import { Shield } from "lucide-react";
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";
import { accountDeletionBannerSlot } from "@/shell/slots/chat-list";
import { AccountDeletionBanner } from "./AccountDeletionBanner";

export const brings: Brings = {
  settingsPages: [
    {
      id: "security",
      group: "account",
      label: "security",
      icon: Shield,
      Page: lazyPart(async () => (await import("./SecurityPage")).SecurityPage),
    },
  ],
  offers: [() => accountDeletionBannerSlot.fill(AccountDeletionBanner)],
};
