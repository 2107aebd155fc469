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

/** Moves the mark as somebody reads, and shows it to all: those who wrote, and the person's devices. */
export function readUpTo(tx: Transaction, userId: string, timelineId: string, msgId: number): void {
  if (moveMark(tx, userId, timelineId, msgId)) {
    const value = { userId: idOf(userId), lastReadMsgId: BigInt(msgId) };
    tx.toTimeline(timelineId, { case: "readBoundaryMoved", value });
  }
  // Also when nothing moved: the answer overtakes messages that the client has yet to count.
  tellReadState(tx, userId, timelineId);
}

/** Reads a message for somebody who knows what it says, unless others before it wait to be read. */
export function readAlong(
  tx: Transaction,
  userId: string,
  timelineId: string,
  msgId: number,
): void {
  const waiting = tx.tables.messages.count(
    "timeline = ? AND id > ? AND id < ? AND sender <> ? AND deleted = 0",
    ...[timelineId, markOf(tx, userId, timelineId), msgId, userId],
  );
  if (waiting === 0) readUpTo(tx, userId, timelineId, msgId);
}

type CountRow = {
  timeline: string;
  lastRead: number;
  unread: number;
  mentions: number;
  firstMention: number | null;
};

const ofMine = "timeline = mine.timeline AND id > lastRead";
const unreadMentions =
  "FROM mentions WHERE user = mine.user AND timeline = mine.timeline AND message > lastRead";

/**
 * What a person has left to read: everything above their mark that is neither their own nor deleted.
 * Ids have no holes, so it is the few that don't count that are counted: many a chat is never read.
 */
export function readStatesOf(tx: Transaction, userId: string, timelineIds: string[]): ReadState[] {
  const rows = tx.database.all<CountRow>(
    `WITH mine AS (
      SELECT ? AS user, value AS timeline, COALESCE(marks.lastRead, 0) AS lastRead
        FROM json_each(?) LEFT JOIN marks ON marks.user = ? AND marks.timeline = value)
      SELECT timeline, lastRead,
        COALESCE((SELECT MAX(id) FROM messages WHERE ${ofMine}), lastRead) - lastRead
          - (SELECT COUNT(*) FROM messages WHERE ${ofMine} AND sender = mine.user)
          - (SELECT COUNT(*) FROM messages WHERE ${ofMine} AND deleted = 1 AND sender <> mine.user)
          AS unread,
        (SELECT COUNT(*) ${unreadMentions}) AS mentions,
        (SELECT MIN(message) ${unreadMentions}) AS firstMention
      FROM mine`,
    userId,
    JSON.stringify(timelineIds),
    userId,
  );
  return rows.map(({ timeline, lastRead, unread, mentions, firstMention }) =>
    create(ReadStateSchema, {
      timelineId: idOf(timeline),
      lastReadMsgId: BigInt(lastRead),
      unreadCount: unread,
      unreadMentionsCount: mentions,
      firstUnreadMentionMsgId: firstMention === null ? undefined : BigInt(firstMention),
    }),
  );
}

export const readStateOf = (tx: Transaction, userId: string, timelineId: string): ReadState =>
  readStatesOf(tx, userId, [timelineId])[0] as ReadState;

/** Corrects what a person's devices count as unread; once in a call, however many messages change. */
export function tellReadState(tx: Transaction, userId: string, timelineId: string): void {
  tx.atEnd(`unread ${userId} ${timelineId}`, () => {
    const readState = readStateOf(tx, userId, timelineId);
    tx.toUser(userId, { case: "readStateUpdated", value: { readState } });
  });
}
