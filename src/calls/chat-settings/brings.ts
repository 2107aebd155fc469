/*
 * Adds a call page to the chat settings, listed only where callId converts to a UUID string, with
 * its code imported lazily.
 */
import { Phone } from "lucide-react";
import { uuidToString } from "@/schema/ids";
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";

export const brings: Brings = {
  chatSettingsPages: [
    {
      id: "call",
      label: "ulmera.settings.chat.nav.call",
      icon: Phone,
      isListed: ({ callId }) => uuidToString(callId) !== null,
      Page: lazyPart(async () => (await import("./CallPage")).CallPage),
    },
  ],
};
