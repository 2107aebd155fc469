import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { chatStream, type StreamRef, streamKeyString, timelineStream } from "@/wire/ids";
import { type Transaction, userLog } from "../core/transaction";

/** The name of a stream in the log, which tells people's own streams apart. */
export const logOf = (ref: StreamRef, userId: string): string =>
  ref.kind === "user" ? userLog(userId) : streamKeyString(ref);

type ChatRow = { id: string; timeline: string; callTimeline: string | null };

/** A person's chats; a topic belongs to the members of its forum. */
const mine = `chats.id IN (SELECT chat FROM participants WHERE user = ?)
  OR chats.parent IN (SELECT chat FROM participants WHERE user = ?)`;

export const chatsOfMember = (tx: Transaction, userId: string): Chat[] =>
  tx.tables.chats.where(mine, userId, userId);

/** The streams of every chat that a person belongs to. */
export function streamsOfMember(tx: Transaction, userId: string): StreamRef[] {
  const rows = tx.database.all<ChatRow>(
    `SELECT chats.id, chats.timeline, calls.timeline AS callTimeline
      FROM chats LEFT JOIN calls ON calls.id = chats.call WHERE ${mine}`,
    userId,
    userId,
  );
  return rows.flatMap(({ id, timeline, callTimeline }) => [
    chatStream(id),
    timelineStream(timeline),
    ...(callTimeline ? [timelineStream(callTimeline)] : []),
  ]);
}
