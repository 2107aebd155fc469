import { useEffect, useRef, useState } from "react";
import { ulmera } from "@/client/current-client";
import type { MessageViewProps } from "@/shell/slots/message-bubble";
import { type MessageListItem, newestIdOf, rowsOfItem } from "./items";
import type { ShownItems } from "./use-shown-items";
import { useUserActs } from "./use-user-acts";

type Known = {
  readonly items: readonly MessageListItem[];
  /** The newest of the timeline. It may not be loaded, but whoever writes is led past it. */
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
