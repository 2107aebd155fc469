import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";
import { composerSlot } from "@/shell/slots/composer";
import { saveLeftTexts } from "./left-texts";

const load = async () => (await import("./MessageComposer")).MessageComposer;

export const MessageComposer = lazyPart(load);

/** The first chat that is opened shouldn't wait for its composer. The list of chats comes first. */
function loadAhead(): () => void {
  // Whoever opens a chat tries again, and sees the failure.
  const timer = setTimeout(() => load().catch(() => {}), 1000);
  return () => clearTimeout(timer);
}

export const brings: Brings = {
  offers: [() => composerSlot.fill(MessageComposer)],
  work: [saveLeftTexts, loadAhead],
};
