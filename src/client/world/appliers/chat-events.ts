/*
 * Applies the events of a chat's stream to the world's tables. The entry point turns the chat's id
 * into a string key and hands the event to the one function in a table of effects that fits its
 * kind; helpers below the table serve kinds that share their work. Lists that stand for a chat's
 * full state are changed only if known, while rows with an id of their own are simply put or
 * deleted.
 */
import type { CallParticipant } from "@proto/ulmera/v1/domain/call_pb";
import type { ChatParticipant, ChatRole } from "@proto/ulmera/v1/domain/chat_pb";
import { type EventRsvp, RsvpStatus } from "@proto/ulmera/v1/domain/event_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { ChatStreamEvent } from "@proto/ulmera/v1/events/events_pb";
import { uuidToString } from "@/schema/ids";
import type { World } from "../world";
import { type ApplierHooks, type Effects, runEffect } from "./effects";
import { countMember } from "./member-counts";
import { addParticipant, removeParticipant, updateParticipant } from "./participants";
import { deleteRow, isSameId, putRow, replaceOrAppend } from "./rows";

/**
 * The event's number, seq, is needed for counting members alone: the other writes replace or
 * remove by id, but adding 1 twice would show.
 */
type Scope = { world: World; chatId: string; hooks: ApplierHooks; seq: bigint | undefined };

export function applyChatEvent(
  world: World,
  event: ChatStreamEvent,
  hooks: ApplierHooks = {},
  seq?: bigint,
): void {
  const chatId = uuidToString(event.chatId);
  // An event without a usable chat id has no row to write to and is passed over.
  if (chatId !== null) runEffect(effects, event, { world, chatId, hooks, seq });
}

/**
 * The type asks for a function for each kind in the schema, so a new kind in it fails to compile
 * until it is handled here, if only by doing nothing.
 */
const effects: Effects<ChatStreamEvent, Scope> = {
  updated: ({ chat }, { world, chatId }) => chat && world.tables.chats.setKey(chatId, chat),
  deleted(_, { world, chatId, hooks }) {
    // The hook comes before the drop, because whoever listens may still need to look the chat up.
    hooks.onChatLost?.(chatId);
    world.dropChat(chatId);
  },

  // The count is kept apart from the list of participants, which may be unknown or hold only some
  // of them.
  participantJoined({ participant }, { world, chatId, seq }) {
    if (!participant) return;
    countMember(world, chatId, 1, seq);
    noteOwnMembership(world, chatId, participant);
    addParticipant(world, chatId, participant);
  },
  participantUpdated({ participant }, { world, chatId }) {
    if (!participant) return;
    noteOwnMembership(world, chatId, participant);
    updateParticipant(world, chatId, participant);
  },
  participantLeft: ({ userId }, scope) => memberGone(scope, userId),
  participantKicked: ({ userId }, scope) => memberGone(scope, userId),
  participantBanned: ({ ban }, scope) => memberGone(scope, ban?.userId),
  // The ban already took the person out, and lifting it doesn't bring them back: they count again
  // when they join.
  participantUnbanned() {},

  roleUpserted({ role }, { world: { tables }, chatId }) {
    const roles = tables.chatRoles.get(chatId);
    // A list begun here would say that the chat's state is known.
    if (!role || !roles) return;
    const isSame = (known: ChatRole) => isSameId(known.id, role.id);
    tables.chatRoles.setKey(chatId, replaceOrAppend(roles, role, isSame));
  },
  // The role is also taken from the user's own membership, which would otherwise go on naming a
  // role that no longer exists.
  roleDeleted({ roleId }, { world: { tables }, chatId }) {
    const roles = tables.chatRoles.get(chatId)?.filter(({ id }) => !isSameId(id, roleId));
    if (roles) tables.chatRoles.setKey(chatId, roles);
    const me = tables.chatMe.get(chatId);
    const roleIds = me?.roleIds.filter((id) => !isSameId(id, roleId));
    if (me && roleIds) tables.chatMe.setKey(chatId, { ...me, roleIds });
  },
  inviteUpserted: ({ invite }, { world }) => putRow(world.tables.invites, invite?.id, invite),
  inviteRemoved: ({ inviteId }, { world }) => deleteRow(world.tables.invites, inviteId),

  callUpdated: ({ call }, { world }) => putRow(world.tables.calls, call?.id, call),
  callParticipantJoined: ({ participant }, { world }) => putIntoCall(world, participant),
  callParticipantUpdated: ({ participant }, { world }) => putIntoCall(world, participant),
  // The event names the person but not the call, so the call is found through the chat. Where no
  // people are known for it, nothing is written.
  callParticipantLeft({ userId }, { world: { tables }, chatId }) {
    const callId = uuidToString(tables.chats.get(chatId)?.callId) ?? "";
    const rest = tables.callParticipants
      .get(callId)
      ?.filter((person) => !isSameId(person.userId, userId));
    if (rest) tables.callParticipants.setKey(callId, rest);
  },

  eventUpserted: ({ event }, { world }) => putRow(world.tables.events, event?.id, event),
  eventDeleted(fields, { world }) {
    const eventId = uuidToString(fields.eventId);
    if (eventId !== null) world.dropEvent(eventId);
  },
  eventRsvpUpserted: ({ rsvp }, { world }) => putRsvp(world, rsvp),

  // Topics are rows among the chats, where the member counts find them by their parent chat.
  topicCreated: ({ topic }, { world }) => putRow(world.tables.chats, topic?.id, topic),
  // The event brings the full list of one bot: its old commands go, those of other bots stay, and
  // an empty list clears just this bot's.
  botCommandsUpdated({ botUserId, commands }, { world: { tables }, chatId }) {
    const known = tables.botCommands.get(chatId) ?? [];
    const ofOthers = known.filter((command) => !isSameId(command.botUserId, botUserId));
    tables.botCommands.setKey(chatId, [...ofOthers, ...commands]);
  },
  replyKeyboardChanged({ botUserId, keyboard }, { world: { tables }, chatId }) {
    const botId = uuidToString(botUserId);
    if (botId !== null && keyboard) tables.replyKeyboards.setKey(chatId, { botId, keyboard });
    else tables.replyKeyboards.delKey(chatId);
  },
};

function noteOwnMembership(world: World, chatId: string, participant: ChatParticipant): void {
  const userId = uuidToString(participant.userId);
  if (userId === world.selfId.get()) world.tables.chatMe.setKey(chatId, participant);
}

/**
 * Leaving, being kicked and being banned end here alike. Without a user id nothing is counted, as
 * nobody could be removed from the list either. If it was the user, their own membership goes but
 * the chat stays.
 */
function memberGone({ world, chatId, seq }: Scope, userUuid: Uuid | undefined): void {
  const userId = uuidToString(userUuid);
  if (userId === null) return;
  countMember(world, chatId, -1, seq);
  if (userId === world.selfId.get()) world.tables.chatMe.delKey(chatId);
  removeParticipant(world, chatId, userId);
}

/**
 * Unlike the roles, the people in a call may begin a list here with the first one who is told of.
 */
function putIntoCall({ tables }: World, participant: CallParticipant | undefined): void {
  const callId = uuidToString(participant?.callId);
  if (!participant || callId === null) return;
  const isSame = (known: CallParticipant) => isSameId(known.userId, participant.userId);
  const people = replaceOrAppend(tables.callParticipants.get(callId), participant, isSame);
  tables.callParticipants.setKey(callId, people);
}

/**
 * One answer per person. With answers of A and B, a new one from B gives A and the new B; if B's
 * status is unspecified, only A is left.
 */
function putRsvp({ tables }: World, rsvp: EventRsvp | undefined): void {
  const eventId = uuidToString(rsvp?.eventId);
  if (!rsvp || eventId === null) return;
  const known = tables.eventRsvps.get(eventId) ?? [];
  const others = known.filter((answer) => !isSameId(answer.userId, rsvp.userId));
  const isWithdrawn = rsvp.status === RsvpStatus.UNSPECIFIED;
  tables.eventRsvps.setKey(eventId, isWithdrawn ? others : [...others, rsvp]);
}
