/*
 * Keeps track of what the user has read and seen, and lists who read a message. Marking as read
 * only puts the new position into the read intents; sendMarkRead is what carries a position to the
 * service and applies the read state it answers with. View counts go to the service directly, and
 * the counters in the answer are merged into the loaded window and into the table of last
 * messages.
 */
import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import type { AddMessageViewsResponse_Counter } from "@proto/ulmera/v1/rpc/timeline_pb";
import { uuidFromString, uuidToString } from "@/schema/ids";
import { timelineTail, updateWindow } from "../../world/appliers/messages";
import { applyReadState } from "../../world/appliers/user-events";
import { mapWindowMessages } from "../../world/timeline-window";
import type { World } from "../../world/world";
import { introduced } from "../answers";
import type { TimelineContext } from "./context";
import { type MsgId, toMsgId } from "./msg-id";

/** Who has read and seen what. */
export function reading({ world, rpc, intents, run }: TimelineContext) {
  return {
    /** The user has read up to this message: counted at once, delivered when there is a line. */
    markRead: (timelineId: string, msgId: MsgId) =>
      run("markRead", async () => {
        const lastReadMsgId = toMsgId(msgId);
        const state = world.tables.readStates.get(timelineId);
        // Reading never moves back: with 40 stored, 40 stops here and 41 goes on. A timeline
        // without a stored state goes on too.
        if (state && lastReadMsgId <= state.lastReadMsgId) return;
        intents().reads.setMax(timelineId, lastReadMsgId);
      }),

    sendMarkRead: (timelineId: string, msgId: bigint) =>
      run("sendMarkRead", async (call) => {
        const request = { timelineId: uuidFromString(timelineId), msgId };
        const { readState } = await rpc.markRead(request, call);
        applyReadState(world, readState);
      }),

    /** Counts the user among those who saw these posts. */
    addViews: (timelineId: string, msgIds: readonly MsgId[]) =>
      run("addViews", async (call) => {
        const request = { timelineId: uuidFromString(timelineId), msgIds: msgIds.map(toMsgId) };
        const answer = await rpc.addMessageViews(request, call);
        applyMessageStats(world, timelineId, answer.counters);
        return answer;
      }),

    listMessageReaders: (timelineId: string, msgId: MsgId) =>
      run("listMessageReaders", async (call) => {
        const request = { timelineId: uuidFromString(timelineId), msgId: toMsgId(msgId) };
        const { userIds } = await introduced(world, rpc.listMessageReaders(request, call));
        // An id that uuidToString turns into null becomes an empty array, which flatMap leaves
        // out.
        return userIds.flatMap((id) => uuidToString(id) ?? []);
      }),
  };
}

/** Writes how often posts were seen and forwarded. Posts whose numbers stay are not drawn anew. */
function applyMessageStats(
  world: World,
  timelineId: string,
  counters: readonly AddMessageViewsResponse_Counter[],
): void {
  const byMessage = new Map(counters.map((counter) => [counter.msgId, counter]));
  const counted = (message: Message): Message => {
    const counter = byMessage.get(message.msgId);
    if (!counter) return message;
    // Zero becomes undefined, so a counter of 0 equals a message that has no count. Without this
    // such a message would be copied for nothing.
    const viewsCount = counter.viewsCount || undefined;
    const forwardsCount = counter.forwardsCount || undefined;
    const isSame = message.viewsCount === viewsCount && message.forwardsCount === forwardsCount;
    return isSame ? message : { ...message, viewsCount, forwardsCount };
  };
  updateWindow(world, timelineId, (window) => {
    const changed = mapWindowMessages(window, timelineTail(world, timelineId), counted);
    // Hands back the old window when each slice is still the same object, so that a repeated
    // answer changes nothing.
    return changed.slices.every((slice, index) => slice === window.slices[index])
      ? window
      : changed;
  });
  // The newest message also stands in a table of its own, and the two copies would show different
  // numbers if only the window were counted.
  const last = world.tables.lastMessages.get(timelineId);
  if (last) world.tables.lastMessages.setKey(timelineId, counted(last));
}
