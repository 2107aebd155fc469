import { create } from "@bufbuild/protobuf";
import { type ReadState, ReadStateSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { idOf } from "../core/ids";
import type { Transaction } from "../core/transaction";

/** The last message that a person has read; 0 for none. */
export const markOf = (tx: Transaction, userId: string, timelineId: string): number =>
  tx.database.one<{ lastRead: number }>(
    "SELECT lastRead FROM marks WHERE user = ? AND timeline = ?",
    userId,
    timelineId,
  )?.lastRead ?? 0;

/** Moves the mark forward, never back. Answers whether it moved. */
export function moveMark(
  tx: Transaction,
  userId: string,
  timelineId: string,
  msgId: number,
): boolean {
  if (msgId <= markOf(tx, userId, timelineId)) return false;
  tx.database.run(
    "INSERT OR REPLACE INTO marks (user, timeline, lastRead) VALUES (?, ?, ?)",
    userId,
    timelineId,
    msgId,
  );
  return true;
}

/** What a person has left to read: everything above his mark that is neither his own nor deleted. */
export function readStateOf(tx: Transaction, userId: string, timelineId: string): ReadState {
  const lastRead = markOf(tx, userId, timelineId);
  const unread = tx.tables.messages.count(
    "timeline = ? AND id > ? AND sender <> ? AND deleted = 0",
    timelineId,
    lastRead,
    userId,
  );
  const mentions = tx.database.one<{ n: number; first: number | null }>(
    `SELECT COUNT(*) AS n, MIN(message) AS first FROM mentions JOIN messages
      ON messages.timeline = mentions.timeline AND messages.id = mentions.message
      WHERE mentions.user = ? AND mentions.timeline = ? AND message > ? AND deleted = 0`,
    userId,
    timelineId,
    lastRead,
  );
  return create(ReadStateSchema, {
    timelineId: idOf(timelineId),
    lastReadMsgId: BigInt(lastRead),
    unreadCount: unread,
    unreadMentionsCount: mentions?.n ?? 0,
    firstUnreadMentionMsgId: mentions?.first ? BigInt(mentions.first) : undefined,
  });
}

/** Corrects what a person's devices count as unread; once in a call, however many messages change. */
export function tellReadState(tx: Transaction, userId: string, timelineId: string): void {
  tx.atEnd(`unread ${userId} ${timelineId}`, () => {
    const readState = readStateOf(tx, userId, timelineId);
    tx.toUser(userId, { case: "readStateUpdated", value: { readState } });
  });
}
