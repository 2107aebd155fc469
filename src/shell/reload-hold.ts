import { clientAtom } from "@/client/current-client";
import { isInCallStore } from "@/derived/calls/is-in-call";
import { hasDesktopBridge } from "@/lib/desktop";
import { derived } from "@/lib/store/derived";
import { type Readable, ValueStore } from "@/lib/store/value-store";
import { whenTrue } from "@/lib/store/when-true";
import { hasUnsavedWork } from "@/lib/unsaved-work";

/**
 * What has to end before the page may reload; null when nothing is lost by it. Every reload that the
 * app begins by itself asks here.
 */
export const reloadHold = derived((): "call" | "work" | null => {
  if (isInCallStore.get()) return "call";
  const hasMessages = clientAtom.get()?.hasUnstoredMessages.get();
  return hasMessages || hasUnsavedWork.get() ? "work" : null;
});

/** Whoever rests for longer has what they typed on the disk, and loses no letter. */
const typingPauseMs = 5000;
/** Time for that, when they have gone on to something else. */
const writingMs = 500;

const isTyping = new ValueStore(false);
export const isTypingStore: Readable<boolean> = isTyping;

/** To be called once. */
export function watchTyping(): void {
  let end: ReturnType<typeof setTimeout> | undefined;
  const endIn = (ms: number) => {
    clearTimeout(end);
    end = setTimeout(() => isTyping.set(false), ms);
  };
  const options = { capture: true, passive: true };
  addEventListener(
    "input",
    () => {
      isTyping.set(true);
      endIn(typingPauseMs);
    },
    options,
  );
  addEventListener("focusout", () => isTyping.get() && endIn(writingMs), options);
}

/** Whether a reload would come unnoticed right now, but for the moment that it takes. */
export const losesNothing = derived(() => reloadHold.get() === null && !isTyping.get());

/** Runs once: now, or as soon as a reload loses nothing. */
export const whenNothingIsLost = (run: () => void): void => whenTrue(losesNothing, run);

const askFirst = (event: Event) => event.preventDefault();

/** Whoever reloads or leaves the page by hand is asked by the browser first. To be called once. */
export function watchLeaving(): void {
  // Closing its window only hides it.
  if (hasDesktopBridge) return;
  const follow = () => {
    if (reloadHold.get() === "work") addEventListener("beforeunload", askFirst);
    else removeEventListener("beforeunload", askFirst);
  };
  reloadHold.listen(follow);
  follow();
}
