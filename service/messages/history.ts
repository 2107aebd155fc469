/*
 * Serves one page of a timeline's messages together with the reactions, polls, own votes, to-do
 * lists and thread data attached to them. getHistory checks the limit and the right to read before
 * anything is looked up. runOf then turns direction and anchor into one or two bounded queries by
 * nearest, and the ids found there select the rows of the other tables. Whatever the direction,
 * messages leave in rising order of ids.
 */
import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import {
  type GetHistoryRequest,
  HistoryDirection,
  type TimelineService,
} from "@proto/ulmera/v1/rpc/timeline_pb";
import { requireReader } from "../chats/access";
import { idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { invalid } from "../core/refusals";
import type { Transaction } from "../core/transaction";

const USUAL = 50;
const LARGEST = 100;

/** Messages on one side of an id, the nearest first; of one thread when its root is given. */
function nearest(
  tx: Transaction,
  { timelineId, threadRootMsgId }: GetHistoryRequest,
  side: "below" | "above",
  anchor: number,
  limit: number,
): Message[] {
  // Sorting away from the anchor makes LIMIT keep the closest rows. Neither side includes the
  // anchor itself.
  const nearby =
    side === "below" ? "id < ? ORDER BY id DESC LIMIT ?" : "id > ? ORDER BY id LIMIT ?";
  const timeline = idText(timelineId);
  return threadRootMsgId === undefined
    ? tx.tables.messages.where(`timeline = ? AND ${nearby}`, timeline, anchor, limit)
    : tx.tables.messages.where(
        `timeline = ? AND thread = ? AND ${nearby}`,
        timeline,
        Number(threadRootMsgId),
        anchor,
        limit,
      );
}

/** A run without holes, by rising ids; deleted messages and replies in threads belong to it. */
function runOf(tx: Transaction, request: GetHistoryRequest): Message[] {
  const anchor = Number(request.anchorMsgId);
  // A limit of 0 means the usual 50, and 400 is cut to 100.
  const limit = Math.min(request.limit || USUAL, LARGEST);
  switch (request.direction) {
    case HistoryDirection.BEFORE:
      // Without an anchor, 0 becomes the largest id, so the page holds the newest messages.
      return nearest(tx, request, "below", anchor || Number.MAX_SAFE_INTEGER, limit).reverse();
    case HistoryDirection.AFTER:
      return nearest(tx, request, "above", anchor, limit);
    case HistoryDirection.AROUND: {
      // The anchor counts as old. Near an end, the other side fills the page.
      const older = nearest(tx, request, "below", anchor + 1, limit);
      const newer = nearest(tx, request, "above", anchor, limit);
      // With a limit of 50 and 10 older messages, up to 40 newer ones fit; with 50 older and 5
      // newer, 45 older ones stay.
      const newerCount = Math.max(Math.floor(limit / 2), limit - older.length);
      const chosen = newer.slice(0, newerCount);
      // The cut comes before the reversal, while the nearest are still in front.
      return [...older.slice(0, limit - chosen.length).reverse(), ...chosen];
    }
    default:
      throw invalid("a direction is missing");
  }
}

export const historyMethods: Handlers<typeof TimelineService> = {
  getHistory({ tx, me }, request) {
    // SQLite takes a negative LIMIT as no limit, so this must come before runOf.
    if (request.limit < 0) throw invalid("the limit is below 0");
    const timelineId = idText(request.timelineId);
    requireReader(tx, timelineId, me);
    const messages = runOf(tx, request);
    const { reactions, polls, pollVotes, todos, threads } = tx.tables;
    // One JSON parameter serves any page size; an empty page gives "[]", which matches no rows.
    const ids = JSON.stringify(messages.map(({ msgId }) => Number(msgId)));
    const ofThese = "timeline = ? AND message IN (SELECT value FROM json_each(?))";
    return {
      messages,
      reactions: reactions.where(ofThese, timelineId, ids),
      polls: polls.where(ofThese, timelineId, ids),
      myPollVotes: pollVotes.where(`${ofThese} AND user = ?`, timelineId, ids, me),
      todos: todos.where(ofThese, timelineId, ids),
      threadMetas: threads.where(
        "timeline = ? AND root IN (SELECT value FROM json_each(?))",
        timelineId,
        ids,
      ),
    };
  },
};
