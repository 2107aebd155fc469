/*
 * Offers the chat panel of a call to the shell's slot, importing the panel's module dynamically.
 */
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";
import { callChatSlot } from "@/shell/slots/right-panel";

const CallChatPanel = lazyPart(async () => (await import("./CallChatPanel")).CallChatPanel);

export const brings: Brings = {
  offers: [() => callChatSlot.fill(CallChatPanel)],
};
