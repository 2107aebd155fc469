import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { useDerived } from "@/lib/store/hooks";
import { senderNameOf } from "@/text/names";
import { messagePreview } from "@/text/previews";
import { type MessageListItem, rowsOfItem } from "./items";

type Props = {
  items: readonly MessageListItem[];
  /** The end of the chat is shown: what comes there is new, not loaded. */
  isAtEnd: boolean;
};

/** Reads new messages out to who can't see them come. The list itself would read whole pages. */
export function NewMessageVoice({ items, isAtEnd }: Props) {
  const { users, files } = ulmera().stores;
  const newest = items.at(-1);
  const row = newest && rowsOfItem(newest).at(-1);
  const [{ last, said }, setHeard] = useState<{ last?: bigint; said?: Message }>({});
  if (isAtEnd && row && row.msgId > 0n && row.msgId !== last) {
    const isNew = last !== undefined && row.msgId > last && !row.isOwn;
    setHeard({ last: row.msgId, said: isNew ? row.message : undefined });
  }
  const text = useDerived(
    () => (said ? `${senderNameOf(said, users)}: ${messagePreview(said, files)}` : ""),
    [said, users, files],
  );
  return (
    <p role="status" className="sr-only">
      {text}
    </p>
  );
}
