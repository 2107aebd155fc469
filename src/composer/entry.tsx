/*
 * Registers the composer for its slot, and the saving of left texts as work.
 */
import type { Brings } from "@/shell/brings";
import { composerSlot } from "@/shell/slots/composer";
import { saveLeftTexts } from "./send/left-texts";
import { MessageComposer } from "./send/MessageComposer";

export const brings: Brings = {
  offers: [() => composerSlot.fill(MessageComposer)],
  work: [saveLeftTexts],
};
