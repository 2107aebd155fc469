import { useEffect, useEffectEvent, useRef } from "react";
import { type MessageListItem, rowsOfItem } from "./items";
import type { ShownItems } from "./use-shown-items";

const signsOfUser = ["keydown", "pointerdown", "pointermove", "wheel", "touchstart"] as const;

/** Calls back whenever somebody touches the keyboard, the mouse or the screen. */
export function useUserActs(onAct: () => void): void {
  const act = useEffectEvent((event: Event) => {
    // What moves under a resting pointer makes moves of its own.
    const isStill = event instanceof PointerEvent && event.type === "pointermove";
    if (!isStill || event.movementX !== 0 || event.movementY !== 0) onAct();
  });
  useEffect(() => {
    const ending = new AbortController();
    const options = { capture: true, passive: true, signal: ending.signal };
    for (const type of signsOfUser) window.addEventListener(type, (event) => act(event), options);
    return () => ending.abort();
  }, []);
}

const newestIdOf = (items: readonly MessageListItem[]): bigint =>
  items.flatMap(rowsOfItem).findLast(({ msgId }) => msgId > 0n)?.msgId ?? 0n;

/**
 * Gives what finds the first message that came since the user last did anything, and that nobody has
 * read. `isLeftBehind`: the list was opened anew for what came meanwhile, and nobody has seen it yet.
 */
export function useUnseen(
  { items, isOpened }: ShownItems,
  { lastReadMsgId, isLeftBehind }: { lastReadMsgId: bigint; isLeftBehind: boolean },
) {
  const knownId = useRef(isLeftBehind ? lastReadMsgId : null);
  useUserActs(() => {
    knownId.current = newestIdOf(items);
  });
  useEffect(() => {
    if (isOpened) knownId.current ??= newestIdOf(items);
  }, [isOpened, items]);

  return (among: readonly MessageListItem[]): MessageListItem | undefined => {
    const known = knownId.current;
    if (known === null || lastReadMsgId === 0n) return undefined;
    const isUnseen = ({ isOwn, msgId }: ReturnType<typeof rowsOfItem>[number]) =>
      !isOwn && msgId > known && msgId > lastReadMsgId;
    return among.find((item) => rowsOfItem(item).some(isUnseen));
  };
}
