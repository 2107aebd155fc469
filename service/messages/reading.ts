/*
 * Records and reports who has read what, in two separate ways. A mark holds, per person and
 * timeline, the last message read; markRead moves it, and listMessageReaders compares the marks of
 * all members with one message. Views are instead kept per person and message, with the total
 * stored on the message itself.
 */
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { dayMs } from "@/lib/durations";
import { memberIds, requireReader, requireWriter } from "../chats/access";
import { idsOf, idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { refuse } from "../core/refusals";
import { requireMessage } from "./find";
import { markOf, readStateOf, readUpTo } from "./read-state";

/** The time during which an author can see who has read a message. */
const READERS_MS = 7 * dayMs;
const withReaders: readonly ChatKind[] = [ChatKind.GROUP, ChatKind.TOPIC];

export const readingMethods: Handlers<typeof TimelineService> = {
  markRead({ tx, me }, request) {
    const timelineId = idText(request.timelineId);
    requireWriter(tx, timelineId, me);
    const last = tx.tables.timelines.get(timelineId)?.lastMsgId ?? 0n;
    // Capped at the last message: a request for 50 in a timeline that ends at 42 marks 42. A mark
    // beyond the end would swallow messages yet to come. A lower id does no harm, since the mark
    // never moves back.
    const lastReadMsgId = request.msgId < last ? request.msgId : last;
    readUpTo(tx, me, timelineId, Number(lastReadMsgId));
    return { readState: readStateOf(tx, me, timelineId) };
  },

  listMessageReaders({ tx, me }, request) {
    const timelineId = idText(request.timelineId);
    const chat = requireWriter(tx, timelineId, me);
    const { msgId, senderUserId, createdAtMs } = requireMessage(tx, timelineId, request.msgId);
    const isMine = idText(senderUserId) === me;
    const isRecent = Number(createdAtMs) >= tx.now - READERS_MS;
    // One refusal covers all three reasons. A message exactly seven days old still passes.
    if (!isMine || !isRecent || !withReaders.includes(chat.kind)) {
      throw refuse("timeline", "readersUnavailable");
    }
    // A mark covers everything up to it, so one at 12 counts as having read message 9. Only
    // present members are asked.
    const readers = memberIds(tx, chat).filter(
      (userId) => userId !== me && markOf(tx, userId, timelineId) >= msgId,
    );
    return { userIds: idsOf(readers) };
  },

  addMessageViews({ tx, me }, request) {
    const timelineId = idText(request.timelineId);
    requireReader(tx, timelineId, me);
    // Messages are loaded before they are counted, so a repeated id would be answered twice, the
    // second time with the old count.
    const ids = [...new Set(request.msgIds)];
    // Ids without a message drop out silently and get no counter.
    const seen = ids.flatMap((id) => tx.tables.messages.get(timelineId, Number(id)) ?? []);
    // Each page tells of what it shows: on every device, and again after a reload.
    const isFirstView = (msgId: bigint) =>
      tx.database.run(
        "INSERT OR IGNORE INTO views (timeline, message, user) VALUES (?, ?, ?)",
        ...[timelineId, Number(msgId), me],
      ) > 0;
    const counters = seen
      .filter(({ isDeleted }) => !isDeleted)
      .map((message) => {
        // True when the insert added a row. The first view by a person turns 7 into 8; later ones
        // answer 8 and write nothing.
        const isNew = isFirstView(message.msgId);
        const viewsCount = (message.viewsCount ?? 0) + (isNew ? 1 : 0);
        if (isNew) tx.tables.messages.put({ ...message, viewsCount });
        return { msgId: message.msgId, viewsCount, forwardsCount: message.forwardsCount ?? 0 };
      });
    return { counters };
  },
};
