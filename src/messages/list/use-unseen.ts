import { useEffect, useEffectEvent, useRef, useState } from "react";
import { ulmera } from "@/client/current-client";
import type { MessageViewProps } from "@/shell/slots/message-bubble";
import { type MessageListItem, rowsOfItem } from "./items";
import { newestIdOf } from "./use-read-at-opening";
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

type Known = {
  readonly items: readonly MessageListItem[];
  /** The newest of the timeline, which may not have been loaded: own words lead there all the same. */
  readonly lastMsgId?: bigint;
};

const newestKnown = ({ items, lastMsgId = 0n }: Known): bigint => {
  const newest = newestIdOf(items);
  return newest > lastMsgId ? newest : lastMsgId;
};

type Options = Pick<MessageViewProps, "target"> & {
  readonly lastReadMsgId: bigint;
  readonly isLeftBehind: boolean;
};

/**
 * Gives what finds the first message that came since the user last did anything, and that nobody has
 * read. `isLeftBehind`: the list was opened anew for what came meanwhile, and nobody has seen it yet.
 */
export function useUnseen(
  { items, isOpened }: ShownItems,
  { target, lastReadMsgId, isLeftBehind }: Options,
) {
  const { timelines } = ulmera().stores;
  const { timelineId } = target;
  const [readBefore] = useState(lastReadMsgId);
  /** What was there when the user last did something. Looked at when something comes, not with each move. */
  const known = useRef<Known>(null);
  useUserActs(() => {
    known.current = { items, lastMsgId: timelines.get(timelineId)?.lastMsgId };
  });
  useEffect(() => {
    if (isOpened && !isLeftBehind) known.current ??= { items };
  }, [isOpened, isLeftBehind, items]);

  return (among: readonly MessageListItem[]): MessageListItem | undefined => {
    if (lastReadMsgId === 0n || !(known.current || isLeftBehind)) return undefined;
    const knownId = known.current ? newestKnown(known.current) : readBefore;
    const isUnseen = ({ isOwn, msgId }: ReturnType<typeof rowsOfItem>[number]) =>
      !isOwn && msgId > knownId && msgId > lastReadMsgId;
    return among.find((item) => rowsOfItem(item).some(isUnseen));
  };
}
