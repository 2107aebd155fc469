/*
 * Pins and unpins messages and lists the pinned ones, newest first. The pin is a flag on the
 * message itself, so listing is a filtered query over the messages table. setPin settles all
 * rights before it looks for the message, then stores the flag and tells the timeline.
 */
import { ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import type { TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { requireReader, requireRight, requireWriter } from "../chats/access";
import { idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { cutPage, pageOf } from "../core/paging";
import { requireMessage } from "./find";
import { requireUnblocked } from "./may-send";
import { postAction } from "./post";

export const pinMethods: Handlers<typeof TimelineService> = {
  setPin({ tx, me }, request) {
    const { pinned } = request;
    const timelineId = idText(request.timelineId);
    const chat = requireWriter(tx, timelineId, me);
    requireRight(tx, chat, me, ChatPermission.PIN_MESSAGES);
    requireUnblocked(tx, chat, me);
    const message = requireMessage(tx, timelineId, request.msgId);
    const { msgId } = message;
    // Repeating a request changes nothing and sends no second event or action message.
    if (message.isPinned === pinned) return {};
    tx.tables.messages.put({ ...message, isPinned: pinned });
    tx.toTimeline(timelineId, { case: "pinChanged", value: { msgId, pinned } });
    // Only pinning leaves an action message; unpinning is told by the event alone.
    if (pinned) postAction(tx, chat, me, { case: "messagePinned", value: { msgId } }, timelineId);
    return {};
  },

  listPinned({ tx, me }, request) {
    const timelineId = idText(request.timelineId);
    requireReader(tx, timelineId, me);
    // The first page starts below the largest id, so the newest pin is included.
    const page = pageOf(request.page, 100, [Number.MAX_SAFE_INTEGER]);
    const found = tx.tables.messages.where(
      "timeline = ? AND pinned = 1 AND id < ? ORDER BY id DESC LIMIT ?",
      timelineId,
      ...page.after,
      page.limit + 1,
    );
    const cut = cutPage(found, page, ({ msgId }) => [Number(msgId)]);
    return { messages: cut.rows, page: cut.page };
  },
};
