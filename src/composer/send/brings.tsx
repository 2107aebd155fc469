/*
 * Fills the composer slot with a component behind a dynamic import, and adds work that saves left
 * texts and loads that component ahead.
 */
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";
import { loadAhead } from "@/shell/load-ahead";
import { composerSlot } from "@/shell/slots/composer";
import { saveLeftTexts } from "./left-texts";

const MessageComposer = lazyPart(async () => (await import("./MessageComposer")).MessageComposer);

export const brings: Brings = {
  offers: [() => composerSlot.fill(MessageComposer)],
  work: [saveLeftTexts, loadAhead(MessageComposer)],
};
