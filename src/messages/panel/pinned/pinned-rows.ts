import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import type { MessageRow } from "@/derived/messages/message-row";
import { isSameRecord } from "@/lib/same";
import { uuidToString } from "@/schema/ids";
import { type RecordsById, recordOf } from "@/text/records";

const noReactions: readonly [] = [];

/**
 * The pinned messages as rows. Where the chat's own list has one, that is newer: unpinned there, it
 * is gone here. Rows that stay as they were in `before` are handed back.
 */
export function pinnedRows(
  pinned: readonly Message[],
  listed: readonly MessageRow[],
  users: RecordsById<User>,
  selfId: string | null,
  before: readonly MessageRow[] = [],
): readonly MessageRow[] {
  const known = new Map(listed.map((row) => [row.msgId, row]));
  return pinned.flatMap((message) => {
    const { msgId } = message;
    const row = known.get(msgId);
    if (row) return row.message.isPinned && !row.message.isDeleted ? row : [];
    const senderId = uuidToString(message.senderUserId);
    const made: MessageRow = {
      key: `m:${msgId}`,
      msgId,
      message,
      isOwn: senderId !== null && senderId === selfId,
      senderId,
      sender: recordOf(users, senderId),
      reactions: noReactions,
    };
    const old = before.find(({ key }) => key === made.key);
    return old && isSameRecord(old, made) ? old : made;
  });
}
