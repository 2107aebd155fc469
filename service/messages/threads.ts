/*
 * Keeps a summary for each thread and lists the threads of a timeline, the latest reply first. The
 * summary is counted afresh from the stored messages instead of being stepped up or down, so the
 * same code serves a new reply and a deleted one. The list reads the stored summaries and adds the
 * root messages to them.
 */
import { create } from "@bufbuild/protobuf";
import { ThreadMetaSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import type { TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { requireReader } from "../chats/access";
import { idsOf, idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { cutPage, pageOf } from "../core/paging";
import type { Transaction } from "../core/transaction";

/** As many as are shown under the root. */
const REPLIERS = 3;

/** Brings the summary of a thread up to date after a reply came or went. */
export function recountThread(tx: Transaction, timelineId: string, rootMsgId: bigint): void {
  tx.atEnd(`thread ${timelineId} ${rootMsgId}`, () => {
    // "NOT deleted" and "+sender" keep the database from walking the timeline by another index.
    const replies = "timeline = ? AND thread = ? AND NOT deleted";
    const last = tx.tables.messages.first(`${replies} ORDER BY id DESC`, timelineId, rootMsgId);
    // The latest to reply come first, each once. If A wrote 4 and 6, B wrote 5, C wrote 7 and D
    // wrote 8, the answer is D, C, A.
    const repliers = tx.database.all<{ sender: string }>(
      `SELECT sender FROM messages WHERE ${replies} GROUP BY +sender ORDER BY MAX(id) DESC LIMIT ?`,
      timelineId,
      rootMsgId,
      REPLIERS,
    );
    const meta = create(ThreadMetaSchema, {
      rootMsgId,
      replyCount: tx.tables.messages.count(replies, timelineId, rootMsgId),
      lastReplyAtMs: last?.createdAtMs,
      replierUserIds: idsOf(repliers.map(({ sender }) => sender)),
    });
    // A thread without replies has no row and so leaves the list, but the event still goes out,
    // with a count of 0, so that readers learn of it.
    if (last) tx.tables.threads.put(meta, timelineId);
    else tx.tables.threads.delete(timelineId, rootMsgId);
    tx.toTimeline(timelineId, { case: "threadMetaUpdated", value: { meta } });
  });
}

export const threadMethods: Handlers<typeof TimelineService> = {
  listThreads({ tx, me }, request) {
    const timelineId = idText(request.timelineId);
    requireReader(tx, timelineId, me);
    // The first page starts above any real time of a last reply.
    const page = pageOf(request.page, 50, [Number.MAX_SAFE_INTEGER, 0]);
    // The root breaks ties between equal times. After (900, 12) comes (900, 7) and then (850, 20),
    // with nothing skipped or repeated. One row more than the limit is read to see whether another
    // page follows.
    const found = tx.tables.threads.where(
      `timeline = ? AND (lastReply, root) < (?, ?) ORDER BY lastReply DESC, root DESC LIMIT ?`,
      timelineId,
      ...page.after,
      page.limit + 1,
    );
    // The place must be built from the same two values, in the same order, as the comparison in
    // the query.
    const cut = cutPage(found, page, (meta) => [
      Number(meta.lastReplyAtMs),
      Number(meta.rootMsgId),
    ]);
    // A root that can't be found is skipped, so roots can be shorter than threads and must be
    // matched by id, not by position.
    const roots = cut.rows.flatMap(
      ({ rootMsgId }) => tx.tables.messages.get(timelineId, rootMsgId) ?? [],
    );
    return { threads: cut.rows, roots, page: cut.page };
  },
};
