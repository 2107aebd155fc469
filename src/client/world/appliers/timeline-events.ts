/*
 * Applies one event of a timeline's stream to the tables of the world. An event whose timeline id
 * can't be read is dropped before anything is touched. Otherwise the revisions are raised first,
 * then `runEffect` is given the `effects` table together with a scope of world, timeline id and
 * hooks. Changes to messages and to the maps beside them go through `updateWindow` or the helpers
 * for messages, while read boundaries, policies, web pages and files are written elsewhere in the
 * world. The user's own reactions take a separate path, so that a change still under way stays on
 * screen.
 */
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { TimelineStreamEvent } from "@proto/ulmera/v1/events/events_pb";
import { uuidToString } from "@/schema/ids";
import { messageKey } from "../message-key";
import { reactionRow } from "../own-reactions";
import {
  mapWindowMessage,
  type WindowEntry,
  type WindowMapName,
  withEntry,
} from "../timeline-window";
import type { World } from "../world";
import { type ApplierHooks, type Effects, runEffect } from "./effects";
import {
  applyMessageDeleted,
  applyMessageToTimeline,
  bumpUnread,
  timelineTail,
  updateWindow,
} from "./messages";
import { putRow } from "./rows";

type Scope = { world: World; timelineId: string; hooks: ApplierHooks };

export function applyTimelineEvent(
  world: World,
  event: TimelineStreamEvent,
  hooks: ApplierHooks = {},
): void {
  const timelineId = uuidToString(event.timelineId);
  if (timelineId === null) return;
  noteRevisions(world, timelineId, event);
  runEffect(effects, event, { world, timelineId, hooks });
}

/** Tells the lists that screens made from the timeline's messages that they may be out of date. */
function noteRevisions(world: World, timelineId: string, { kind }: TimelineStreamEvent): void {
  // Neither revision moves for these two kinds. Any other kind touches the timeline, even if its
  // handler then finds nothing to change.
  if (kind.case === "reactionsUpdated" || kind.case === "readBoundaryMoved") return;
  world.touchTimeline(timelineId);
  // A deletion counts without a check, as its message id doesn't tell whether the message was
  // pinned. An edit counts only if the message it brings is pinned.
  const concernsPins =
    kind.case === "pinChanged" ||
    kind.case === "messageDeleted" ||
    (kind.case === "messageEdited" && kind.value.message?.isPinned);
  if (concernsPins) world.touchPins(timelineId);
}

const effects: Effects<TimelineStreamEvent, Scope> = {
  messageSent({ message }, { world, timelineId, hooks }) {
    if (!message) return;
    applyMessageToTimeline(world, timelineId, message, true);
    bumpUnread(world, timelineId, message);
    forgetTyping(world, timelineId, uuidToString(message.senderUserId));
    const randomId = uuidToString(message.randomId);
    // Called last, when the message has already been handed to the timeline, and only for a
    // message that carries a random id.
    if (randomId !== null) hooks.onMessageApplied?.(randomId);
  },
  messageEdited: ({ message }, { world, timelineId }) =>
    message && applyMessageToTimeline(world, timelineId, message, false),
  messageDeleted: ({ msgId }, { world, timelineId }) =>
    applyMessageDeleted(world, timelineId, msgId),
  // A message that already has the flag is returned as it is, and `mapWindowMessage` then gives
  // back the same window. So does a message that isn't loaded.
  pinChanged: ({ msgId, pinned: isPinned }, { world, timelineId }) =>
    updateWindow(world, timelineId, (window) =>
      mapWindowMessage(window, timelineTail(world, timelineId), msgId, (message) =>
        message.isPinned === isPinned ? message : { ...message, isPinned },
      ),
    ),

  reactionsUpdated({ reaction }, scope) {
    const userId = uuidToString(reaction?.userId);
    if (!reaction || userId === null) return;
    // Undefined when no emoji is left, which takes the entry out of the map instead of storing an
    // empty reaction.
    const row = reactionRow(reaction);
    if (isSelf(scope, reaction.userId)) {
      // Goes through `hear` and not straight into the window: while the user's change is held,
      // this row is kept as the service's word and the change is laid over it.
      scope.world.ownReactions.hear(messageKey(scope.timelineId, reaction.msgId), row);
    } else setEntry(scope, "reactions", `${reaction.msgId}:${userId}`, row);
  },
  pollUpdated: ({ poll }, scope) => poll && setEntry(scope, "polls", `${poll.msgId}`, poll),
  pollVoteCast({ vote }, scope) {
    if (!vote || !isSelf(scope, vote.userId)) return;
    // One entry for each chosen option: votes for options 1 and 2 of message 7 stand under "7:1"
    // and "7:2", so one can be retracted without the other.
    setEntry(scope, "myPollVotes", `${vote.msgId}:${vote.optionId}`, vote);
  },
  pollVoteRetracted({ userId, msgId, optionId }, scope) {
    if (isSelf(scope, userId)) setEntry(scope, "myPollVotes", `${msgId}:${optionId}`, undefined);
  },
  todoUpdated: ({ todo }, scope) => todo && setEntry(scope, "todos", `${todo.msgId}`, todo),
  threadMetaUpdated: ({ meta }, scope) =>
    meta && setEntry(scope, "threadMetas", `${meta.rootMsgId}`, meta),

  // One value serves all other readers of the timeline and only rises. With 40 stored, a second
  // reader's move to 38 is ignored, and a move to 45 is stored.
  readBoundaryMoved({ userId, lastReadMsgId }, scope) {
    const { othersRead } = scope.world.tables;
    const known = othersRead.get(scope.timelineId);
    // An entry begun here would say that the timeline's state is known.
    if (isSelf(scope, userId) || known === undefined || lastReadMsgId <= known) return;
    othersRead.setKey(scope.timelineId, lastReadMsgId);
  },
  policyUpdated: ({ timeline }, { world, timelineId }) =>
    timeline && world.tables.timelines.setKey(timelineId, timeline),
  webPageUpdated: ({ webPage }, { world }) => putRow(world.tables.webPages, webPage?.id, webPage),
  fileUpdated: ({ file }, { world }) => file && world.storeFiles([file]),
};

/** What somebody was typing has come. */
function forgetTyping({ tables: { typing } }: World, timelineId: string, userId: string | null) {
  const typists = typing.get(timelineId);
  const others = typists?.filter((typist) => typist.userId !== userId);
  // Equal lengths mean that the sender wasn't among the typists, so nothing is written. When the
  // last typist goes, the key goes too, and no empty list stays behind.
  if (!others || others.length === typists?.length) return;
  if (others.length > 0) typing.setKey(timelineId, others);
  else typing.delKey(timelineId);
}

const isSelf = ({ world }: Scope, userId: Uuid | undefined): boolean =>
  uuidToString(userId) === world.selfId.get();

/**
 * The tuple type ties the name of the map to the type of its row, so a poll can't be put among the
 * reactions. An undefined row removes the entry.
 */
const setEntry = <Name extends WindowMapName>(
  { world, timelineId }: Scope,
  ...entry: WindowEntry<Name>
): void => updateWindow(world, timelineId, (window) => withEntry(window, ...entry));
