/*
 * Turns a timeline's window and the outbox into the rows that a list shows. `timelineRows` finds
 * or makes one derived list for each timeline and thread of a client; that list builds delivered
 * rows from the window and lets `ghostRows` add the queued ones. Both halves remember their last
 * rows and hand out the old object when a new one is equal, so a view can tell by identity what
 * changed. These memories live in the closure of a list, which is why lists are shared and not
 * made anew for each reader.
 */
import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import type { ClientStores, UlmeraClient } from "@/client/current-client";
import type { PendingMessage } from "@/client/queue/pending-message";
import { loadedMessage, type TimelineWindow, windowMessages } from "@/client/world/timeline-window";
import { isSameList, isSameRecord } from "@/lib/same";
import { derived } from "@/lib/store/derived";
import { useValue } from "@/lib/store/hooks";
import type { Readable } from "@/lib/store/value-store";
import { uuidToString } from "@/schema/ids";
import { coreLog } from "@/wire/core-logger";
import { perClient } from "../per-client";
import type { MessageRow, ReactionSummary } from "./message-row";
import { pendingOutboxRow } from "./outbox-row";
import { type ReactionsByMessage, summarizeReactions } from "./reaction-summaries";

/**
 * The stores that are read below and no others, so a list can be built without a whole client, as
 * the tests do.
 */
export type TimelineRowStores = Pick<
  ClientStores,
  "windows" | "selfId" | "users" | "pendingIdsByTimeline" | "pendingMessages"
>;

/**
 * One array for all rows without reactions. A new empty one each time would make such rows look
 * changed.
 */
const noReactions: readonly ReactionSummary[] = [];

/** What a row shows of the message that it answers. */
const repliedTo = (window: TimelineWindow, msgId: bigint) => ({
  replyOriginal: loadedMessage(window, msgId),
  replyPoll: window.polls.get(String(msgId)),
  replyTodo: window.todos.get(String(msgId)),
});

/**
 * The messages of a timeline, or of one of its threads, in reading order: those of the part that is
 * on screen, then the user's own that are still on their way. A row stays the same object until
 * something of it changes.
 */
export function createTimelineRows(
  stores: TimelineRowStores,
  timelineId: string,
  threadRootMsgId?: bigint,
): Readable<readonly MessageRow[]> {
  const ghosts = ghostRows(stores, timelineId, threadRootMsgId);
  // The rows of the last run. Each run replaces the map, so messages that left the list aren't
  // held here.
  let known: ReadonlyMap<bigint, MessageRow> = new Map();
  // Summaries together with the reactions and the user that they were counted for. A change of
  // user counts anew too, as `isMine` depends on it.
  let reactions: { of?: object; selfId?: string | null; summaries: ReactionsByMessage } = {
    summaries: new Map(),
  };

  // A message that starts a thread is in two lists, the timeline and its thread. A reply is in the
  // thread alone: with root 1, message 2 doesn't show in the timeline.
  const belongsHere = ({ msgId, threadRootMsgId: root }: Message) =>
    threadRootMsgId === undefined
      ? root === undefined
      : root === threadRootMsgId || msgId === threadRootMsgId;

  return derived(() => {
    const window = stores.windows.get(timelineId);
    // A thread can show queued replies before anything is loaded. A timeline can't, as nobody
    // knows yet whether its end is on screen.
    if (!window) return threadRootMsgId === undefined ? [] : ghosts();
    const selfId = stores.selfId.get();
    if (reactions.of !== window.reactions || reactions.selfId !== selfId) {
      const summaries = summarizeReactions(window.reactions, selfId, reactions.summaries);
      reactions = { of: window.reactions, selfId, summaries };
    }
    // Looks up each sender once in a run. Asking `has` and not the value makes that hold for
    // people who aren't known as well.
    const senders = new Map<string, User | undefined>();
    const senderOf = (id: string) => {
      if (!senders.has(id)) senders.set(id, stores.users.get(id));
      return senders.get(id);
    };

    const rowOf = (message: Message): MessageRow => {
      const { msgId, reply } = message;
      const old = known.get(msgId);
      // While the message is the same object, its ids needn't be turned into text again. This
      // needs messages to be replaced when they change, not altered in place.
      const isSameMessage = old?.message === message;
      const id = String(msgId);
      const senderId = isSameMessage ? old.senderId : uuidToString(message.senderUserId);
      // Built in full even for a known message, since sender, poll, reactions or the answered
      // message can change without it.
      const row: MessageRow = {
        key: `m:${id}`,
        msgId,
        message,
        isOwn: senderId !== null && senderId === selfId,
        senderId,
        sender: senderId === null ? undefined : senderOf(senderId),
        reactions: reactions.summaries.get(id) ?? noReactions,
        poll: window.polls.get(id),
        todo: window.todos.get(id),
        threadMeta: window.threadMetas.get(id),
        ...(reply && repliedTo(window, reply.toMsgId)),
        groupedId: isSameMessage ? old.groupedId : (uuidToString(message.groupedId) ?? undefined),
      };
      return old && isSameRecord(old, row) ? old : row;
    };

    // A thread gathers replies from all loaded parts; a timeline stays with the part on screen, so
    // that no gap shows between its rows.
    const messages = threadRootMsgId === undefined ? window.messages : windowMessages(window);
    const rows = messages.filter(belongsHere).map(rowOf);
    known = new Map(rows.map((row) => [row.msgId, row]));
    // Away from the end, newer messages would be missing between the last row and the ghosts.
    const isAtEnd = threadRootMsgId !== undefined || window.atTail;
    return isAtEnd ? [...rows, ...ghosts(window)] : rows;
  }, isSameList);
}

/** The rows of what is on its way, without what the window shows already. */
function ghostRows(stores: TimelineRowStores, timelineId: string, threadRootMsgId?: bigint) {
  // Keyed by the queue entry itself, so a row goes when its entry does. A new state shows once the
  // queue holds a new object for the message.
  const rows = new WeakMap<PendingMessage, MessageRow>();
  // Random ids already logged, so that later runs of this list don't repeat the warning.
  const told = new Set<string>();

  const rowOf = (pending: PendingMessage, window: TimelineWindow | undefined): MessageRow => {
    const selfId = stores.selfId.get();
    const sender = selfId === null ? undefined : stores.users.get(selfId);
    const old = rows.get(pending);
    const answered = pending.request.replyToMsgId;
    // `pendingOutboxRow` makes a new message at each call, so calling it every time would leave no
    // row the same. It runs again only when the user or their record differs. What is answered
    // comes from the window and is laid over the kept row each time.
    const row: MessageRow = {
      ...(old?.senderId === selfId && old.sender === sender
        ? old
        : pendingOutboxRow(pending, selfId, stores.users)),
      // What it answers is known before the service has the answer.
      ...(window && answered !== undefined && repliedTo(window, answered)),
    };
    if (old && isSameRecord(old, row)) return old;
    rows.set(pending, row);
    return row;
  };

  /** The service has the message, but its answer or echo didn't say so. */
  const hasArrivedUnnamed = (
    { randomId, attachments = [] }: PendingMessage,
    files: Set<string>,
  ) => {
    // `every` is true for an empty list, so the next line has to rule out messages without
    // attachments. One file that still lacks an id is enough to keep the ghost.
    const isThere = attachments.every(({ fileId }) => fileId !== undefined && files.has(fileId));
    if (attachments.length === 0 || !isThere) return false;
    if (!told.has(randomId)) {
      coreLog.warn("ghost settled by fileId, nonce miss", { randomId, timelineId });
      told.add(randomId);
    }
    return true;
  };

  return (window?: TimelineWindow): readonly MessageRow[] => {
    const ids = stores.pendingIdsByTimeline.get(timelineId) ?? [];
    // Ids whose entry is gone drop out. Without a thread both root ids are undefined, so the
    // timeline gets just what was queued outside threads. The sort works on the new array from
    // `filter`, not on the store's.
    const waiting = ids
      .flatMap((id) => stores.pendingMessages.get(id) ?? [])
      .filter(
        ({ scheduleAtMs, request }) =>
          scheduleAtMs === undefined && request.threadRootMsgId === threadRootMsgId,
      )
      .sort((a, b) => a.queuedAtMs - b.queuedAtMs);
    if (waiting.length === 0) return [];
    // All loaded parts are searched, since the delivered message may be in one that isn't on
    // screen.
    const messages = window ? windowMessages(window) : [];
    // Messages without the id in question add nothing to the set.
    const idsOf = (uuids: readonly Parameters<typeof uuidToString>[0][]) =>
      new Set(uuids.flatMap((uuid) => uuidToString(uuid) ?? []));
    const arrived = idsOf(messages.map(({ randomId }) => randomId));
    const files = idsOf(messages.flatMap(({ fileIds }) => fileIds));
    const albums = idsOf(messages.map(({ groupedId }) => groupedId));
    const rows = waiting
      .filter((pending) => !arrived.has(pending.randomId) && !hasArrivedUnnamed(pending, files))
      .map((pending) => rowOf(pending, window));
    // The rest of an album stays with what has arrived of it, before older ones that were refused.
    const isBegun = ({ groupedId }: MessageRow) => groupedId !== undefined && albums.has(groupedId);
    // Both halves keep their order by time. If a refused message is from 1 and a photo of a begun
    // album from 2, the photo comes first.
    return [...rows.filter(isBegun), ...rows.filter((row) => !isBegun(row))];
  };
}

/**
 * One constant list for all callers without a timeline, so they get the same object at each call.
 */
const nothing = derived<readonly MessageRow[]>(() => []);

/** By timeline and thread, so that everybody who shows a list shares the work and the rows. */
const rowsOf = perClient((stores) => {
  const lists = new Map<string, Readable<readonly MessageRow[]>>();
  return (timelineId: string, threadRootMsgId?: bigint) => {
    // The root's id sets a thread apart from its timeline: "t:5" for thread 5 and "t:" for the
    // timeline itself.
    const key = `${timelineId}:${threadRootMsgId ?? ""}`;
    const rows = lists.get(key) ?? createTimelineRows(stores, timelineId, threadRootMsgId);
    lists.set(key, rows);
    return rows;
  };
});

/**
 * Repeated calls with the same client, timeline and thread give the same list, so a component may
 * call this on each render.
 */
export const timelineRows = (
  client: Pick<UlmeraClient, "stores">,
  timelineId: string | null | undefined,
  threadRootMsgId?: bigint,
): Readable<readonly MessageRow[]> =>
  timelineId ? rowsOf(client)(timelineId, threadRootMsgId) : nothing;

/** The rows of a timeline or a thread; empty without a timeline. */
export const useTimelineRows = (...of: Parameters<typeof timelineRows>): readonly MessageRow[] =>
  useValue(timelineRows(...of));
