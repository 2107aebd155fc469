import { useEffect, useEffectEvent } from "react";
import type { ListPlace } from "./place";
import type { ShownItems } from "./use-shown-items";
import { grown, LIST_WINDOW_METRICS, type ListWindow } from "./window";

/** Draws a little more than is in view while nothing else happens, so that scrolling finds it there. */
export function useIdleGrowth(
  { items, window, isOpened }: ShownItems,
  place: ListPlace,
  onWindow: (window: ListWindow) => void,
): void {
  const canGrow = isOpened && grown(window, items.length) !== null;
  // What is in the list may have changed by then.
  const grow = useEffectEvent(() => {
    const next = grown(window, items.length);
    if (next) onWindow(next);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever happens puts it off
  useEffect(() => {
    if (!canGrow) return;
    let cancel = () => {};
    const frame = requestAnimationFrame(() => {
      cancel = whenIdle(() => place.whenStill(() => grow()));
    });
    return () => {
      cancelAnimationFrame(frame);
      cancel();
    };
  }, [place, items, window, canGrow]);
}

function whenIdle(work: () => void): () => void {
  if (typeof requestIdleCallback !== "function") {
    const timer = setTimeout(work, 16);
    return () => clearTimeout(timer);
  }
  const idle = requestIdleCallback(work, { timeout: LIST_WINDOW_METRICS.idleWaitMs });
  return () => cancelIdleCallback(idle);
}
