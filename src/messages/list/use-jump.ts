import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { indexOfMessage } from "./items";
import type { ListPlace } from "./place";
import type { ShownItems } from "./use-shown-items";
import { type ListWindow, rangeOf, windowAround } from "./window";

/** The message is marked when the list has nearly reached it. */
const markAfterMs = 350;

type Options = {
  readonly place: ListPlace;
  /** Null for none. */
  readonly activeMessageId: bigint | null;
  /** Tells jumps to the same message apart. */
  readonly jumpNonce: number;
  readonly onWindow: (window: ListWindow) => void;
};

/** Brings the active message into view once it is loaded. Gives the one that is to be marked. */
export function useJump({ items, window }: ShownItems, options: Options): bigint | null {
  const { place, activeMessageId, jumpNonce, onWindow } = options;
  const [markedId, setMarkedId] = useState<bigint | null>(null);
  const handled = useRef<string | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: `onWindow` only answers
  useLayoutEffect(() => {
    const jump = activeMessageId === null ? null : `${activeMessageId}:${jumpNonce}`;
    if (jump === handled.current) return;
    if (activeMessageId === null) {
      handled.current = null;
      return;
    }
    const index = indexOfMessage(items, activeMessageId);
    const item = items[index];
    if (!item) return;
    const { start, end } = rangeOf(window, items.length);
    if (index < start || index >= end) return onWindow(windowAround(index, items.length));
    const row = place.rowOf(item.key);
    if (!row) return;
    handled.current = jump;
    place.jumpTo(row.querySelector<HTMLElement>("[data-middle-message-id]") ?? row);
  }, [place, items, window, activeMessageId, jumpNonce]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the same message may be marked again
  useEffect(() => {
    if (activeMessageId === null) return setMarkedId(null);
    const timer = setTimeout(() => setMarkedId(activeMessageId), markAfterMs);
    return () => clearTimeout(timer);
  }, [activeMessageId, jumpNonce]);
  return markedId;
}
