import { clientAtom } from "@/client/current-client";
import { isInCallStore } from "@/derived/calls/is-in-call";
import { hasDesktopBridge } from "@/lib/desktop";
import { derived } from "@/lib/store/derived";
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

/** Runs once: now, or as soon as a reload loses nothing. */
export function whenNothingIsLost(run: () => void): void {
  if (reloadHold.get() === null) {
    run();
    return;
  }
  const stop = reloadHold.listen(() => {
    if (reloadHold.get() !== null) return;
    stop();
    run();
  });
}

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
