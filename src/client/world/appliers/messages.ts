import { create } from "@bufbuild/protobuf";
import { type Message, ReadStateSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { uuidFromString, uuidToString } from "@/schema/ids";
import { coreLog } from "@/wire/core-logger";
import { messageKey } from "../message-key";
import { holdsMessage, lastIdOf, mapWindowMessage, type TimelineWindow } from "../timeline-window";
import { mergeIntoWindow } from "../window-merge";
import type { World } from "../world";

/** The id of the timeline's last message; 0 when the timeline is unknown or empty. */
export const timelineTail = (world: World, timelineId: string): bigint =>
  world.tables.timelines.get(timelineId)?.lastMsgId ?? 0n;

/** Changes the timeline's window, if it has one. */
export function updateWindow(
  world: World,
  timelineId: string,
  change: (window: TimelineWindow) => TimelineWindow,
): void {
  const window = world.tables.windows.get(timelineId);
  if (window) world.tables.windows.setKey(timelineId, change(window));
}

/**
 * Writes a message that was sent, edited or received. `isNew` is true for a message that may be the
 * timeline's next one: then a hole before it is worth a warning.
 */
export function applyMessageToTimeline(
  world: World,
  timelineId: string,
  message: Message,
  isNew: boolean,
): void {
  const { lastMessages, timelines } = world.tables;
  const { msgId } = message;
  const last = lastMessages.get(timelineId);
  // The one before a deleted message is told again.
  const isBehindDeleted = last?.isDeleted && !message.isDeleted;
  if (msgId >= (last?.msgId ?? 0n) || isBehindDeleted) lastMessages.setKey(timelineId, message);
  const timeline = timelines.get(timelineId);
  if (timeline && msgId > timeline.lastMsgId) {
    timelines.setKey(timelineId, { ...timeline, lastMsgId: msgId });
  }
  updateWindow(world, timelineId, (window) => {
    const tail = window.slices.at(-1);
    if (isNew && tail && msgId > lastIdOf(tail) + 1n) {
      coreLog.warn("live gap: new slice above window tail", {
        timelineId,
        msgId: String(msgId),
        tailMax: String(lastIdOf(tail)),
      });
    }
    return mergeIntoWindow(window, [message], timelineTail(world, timelineId));
  });
}

/** The message stays in its place as a tombstone, so that ids go on without a hole. */
export function applyMessageDeleted(world: World, timelineId: string, msgId: bigint): void {
  const { lastMessages, deletedMessages } = world.tables;
  const key = messageKey(timelineId, msgId);
  deletedMessages.setKey(key, true);
  world.ownReactions.forget(key);
  const last = lastMessages.get(timelineId);
  if (last?.msgId === msgId) {
    lastMessages.setKey(
      timelineId,
      previousLiveMessage(world, timelineId, msgId) ?? tombstoneOf(last),
    );
  }
  updateWindow(world, timelineId, (window) => {
    const ofMessage = (key: string) => key.startsWith(`${msgId}:`);
    const isMessage = (key: string) => key === String(msgId);
    const rest = {
      ...window,
      reactions: without(window.reactions, ofMessage),
      myPollVotes: without(window.myPollVotes, ofMessage),
      polls: without(window.polls, isMessage),
      todos: without(window.todos, isMessage),
    };
    return mapWindowMessage(rest, timelineTail(world, timelineId), msgId, tombstoneOf);
  });
}

/** The newest message before this one that isn't deleted, as far as their common slice reaches. */
export function previousLiveMessage(
  world: World,
  timelineId: string,
  msgId: bigint,
): Message | undefined {
  const slices = world.tables.windows.get(timelineId)?.slices ?? [];
  const slice = slices.find((candidate) => holdsMessage(candidate, msgId));
  return slice?.messages.findLast((message) => message.msgId < msgId && !message.isDeleted);
}

/** Counts a message of somebody else as unread, unless a count from the service knows of it. */
export function bumpUnread(world: World, timelineId: string, message: Message): void {
  if (uuidToString(message.senderUserId) === world.selfId.get()) return;
  if (message.msgId <= (world.countedUpTo.get(timelineId) ?? 0n)) return;
  world.tables.readStates.own.amend(timelineId, (known) => {
    const state = known ?? create(ReadStateSchema, { timelineId: uuidFromString(timelineId) });
    if (message.msgId <= state.lastReadMsgId) return known;
    return { ...state, unreadCount: state.unreadCount + 1 };
  });
}

const tombstoneOf = (message: Message): Message => ({
  ...message,
  isDeleted: true,
  text: undefined,
  webPageId: undefined,
  reply: undefined,
  forward: undefined,
  action: undefined,
  fileIds: [],
});

/** The map without some entries; the same map when there are none of them. */
function without<Row>(
  map: ReadonlyMap<string, Row>,
  isGone: (key: string) => boolean,
): ReadonlyMap<string, Row> {
  const kept = [...map].filter(([key]) => !isGone(key));
  return kept.length === map.size ? map : new Map(kept);
}
