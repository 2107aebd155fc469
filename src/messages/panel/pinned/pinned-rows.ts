import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import type { TimelineWindow } from "@/client/world/timeline-window";
import { isPollOrTodo } from "@/derived/messages/content-kinds";
import type { MessageRow } from "@/derived/messages/message-row";
import { isSameRecord } from "@/lib/same";
import { uuidToString } from "@/schema/ids";
import { type RecordsById, recordOf } from "@/text/records";

const noReactions: readonly [] = [];

type Known = {
  readonly selfId: string | null;
  readonly users: RecordsById<User>;
  /** Polls and lists aren't in their messages. */
  readonly window?: Pick<TimelineWindow, "polls" | "todos">;
};

/**
 * The pinned messages as rows. Where the chat's own list has one, that is newer: unpinned there, it
 * is gone here. Rows that stay as they were in `before` are handed back.
 */
export function pinnedRows(
  pinned: readonly Message[],
  listed: readonly MessageRow[],
  { selfId, users, window }: Known,
  before: readonly MessageRow[] = [],
): readonly MessageRow[] {
  const shown = new Map(listed.map((row) => [row.msgId, row]));
  return pinned.flatMap((message) => {
    const { msgId } = message;
    const row = shown.get(msgId);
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
      poll: window?.polls.get(String(msgId)),
      todo: window?.todos.get(String(msgId)),
    };
    const old = before.find(({ key }) => key === made.key);
    return old && isSameRecord(old, made) ? old : made;
  });
}

/** The pinned polls and lists of which nobody has told more than that they are there. */
export const unknownLists = (rows: readonly MessageRow[]): readonly bigint[] =>
  rows
    .filter(({ message, poll, todo }) => isPollOrTodo(message) && !poll && !todo)
    .map(({ msgId }) => msgId);
