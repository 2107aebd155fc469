import type { DescMessage, MessageShape } from "@bufbuild/protobuf";
import { type CallParticipant, CallRoomSchema } from "@proto/ulmera/v1/domain/call_pb";
import {
  ChatParticipantSchema,
  ChatSchema,
  ChatUserSettingsSchema,
  FolderSchema,
} from "@proto/ulmera/v1/domain/chat_pb";
import { type Invite, InviteSchema } from "@proto/ulmera/v1/domain/invite_pb";
import {
  DraftSchema,
  MessageSchema,
  ReadStateSchema,
  ScheduledMessageSchema,
  TimelineSchema,
} from "@proto/ulmera/v1/domain/timeline_pb";
import { BlockSchema, ContactSchema, UserSchema } from "@proto/ulmera/v1/domain/user_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type {
  GetChatStateResponse,
  GetTimelineStateResponse,
  GetUserStateResponse,
} from "@proto/ulmera/v1/events/service_pb";
import type { TableStore } from "@/lib/store/table-store";
import { isUuid, uuidToString } from "@/schema/ids";
import { adoptMembersCount } from "../world/appliers/member-counts";
import { upsertIfChanged, type World } from "../world/world";

/** Writes the records of an answer. Those that say what is known already wake nobody. */
function putAll<Schema extends DescMessage>(
  table: TableStore<MessageShape<Schema>>,
  schema: Schema,
  rows: readonly MessageShape<Schema>[],
  idOf: (row: MessageShape<Schema>) => Uuid | undefined,
): void {
  for (const row of rows) upsertIfChanged(table, schema, uuidToString(idOf(row)), row);
}

/** Writes everything that the service knows of the user. What it doesn't name stays. */
export function applyUserState(world: World, state: GetUserStateResponse): void {
  const { tables } = world;
  world.absorb(state.bundle);
  const selfId = uuidToString(state.me?.id);
  if (state.me && selfId !== null) {
    upsertIfChanged(tables.users, UserSchema, selfId, state.me);
    world.selfId.set(selfId);
    world.adoptOwnSeriesRsvps();
  }

  putAll(tables.timelines, TimelineSchema, state.timelines, ({ id }) => id);
  putAll(tables.lastMessages, MessageSchema, state.lastMessages, (last) => last.timelineId);
  putAll(tables.readStates, ReadStateSchema, state.myReadStates, (read) => read.timelineId);
  for (const { id, lastMsgId } of state.timelines) {
    const timelineId = uuidToString(id);
    if (timelineId !== null) world.countedUpTo.set(timelineId, lastMsgId);
  }
  putAll(tables.drafts, DraftSchema, state.myDrafts, (draft) => draft.timelineId);
  putAll(tables.scheduled, ScheduledMessageSchema, state.myScheduled, ({ id }) => id);

  putAll(tables.calls, CallRoomSchema, state.calls, ({ id }) => id);
  for (const [callId, people] of byCall(state.callParticipants)) {
    tables.callParticipants.setKey(callId, people);
  }

  if (state.mySettings) world.settings.set(state.mySettings);
  putAll(tables.contacts, ContactSchema, state.myContacts, (contact) => contact.contactUserId);
  putAll(tables.blocks, BlockSchema, state.myBlocks, (block) => block.blockedUserId);
  putAll(tables.folders, FolderSchema, state.myFolders, ({ id }) => id);
  putAll(tables.chatSettings, ChatUserSettingsSchema, state.myChatSettings, (own) => own.chatId);
  putAll(tables.invites, InviteSchema, state.myInvites, ({ id }) => id);
  // What is known goes on with the user's stream, whose events would be counted twice.
  if (state.notificationState && world.notificationState.get() === null) {
    world.notificationState.set(state.notificationState);
  }
}

function byCall(participants: readonly CallParticipant[]): Map<string, CallParticipant[]> {
  const calls = new Map<string, CallParticipant[]>();
  for (const participant of participants) {
    const callId = uuidToString(participant.callId);
    if (callId !== null) calls.set(callId, [...(calls.get(callId) ?? []), participant]);
  }
  return calls;
}

/** `seq` is the last event that was applied of the stream that tells of the chat's members. */
export function applyChatState(
  world: World,
  chatId: string,
  state: GetChatStateResponse,
  seq?: bigint,
): void {
  const { tables } = world;
  world.absorb(state.bundle);
  if (state.chat) upsertIfChanged(tables.chats, ChatSchema, chatId, state.chat);
  if (state.me) upsertIfChanged(tables.chatMe, ChatParticipantSchema, chatId, state.me);
  adoptMembersCount(world, chatId, state.participantsCount, seq);
  // Written even when empty: an entry says that the chat's state is known.
  tables.chatRoles.setKey(chatId, state.roles);
  tables.botCommands.setKey(chatId, state.botCommands);
  const botId = uuidToString(state.replyKeyboardBotId);
  if (botId !== null && state.replyKeyboard) {
    tables.replyKeyboards.setKey(chatId, { botId, keyboard: state.replyKeyboard });
  } else tables.replyKeyboards.delKey(chatId);
  const callId = uuidToString(state.call?.id);
  if (state.call && callId !== null) {
    upsertIfChanged(tables.calls, CallRoomSchema, callId, state.call);
    tables.callParticipants.setKey(callId, state.callParticipants);
  }
  putAll(tables.invites, InviteSchema, state.invites, ({ id }) => id);
}

/**
 * Forgets the links of a chat, and what others asked there, that ended while its events were lost. Those
 * from the user or to them are told elsewhere.
 */
export function dropEndedInvites(
  { tables, selfId }: World,
  chatId: string,
  open: readonly Invite[],
): void {
  const openIds = new Set(open.map(({ id }) => uuidToString(id)));
  for (const [id, { kind }] of [...tables.invites.entries()]) {
    const { value } = kind;
    if (openIds.has(id) || !value || !("chatId" in value)) continue;
    const people = "fromUserId" in value ? [value.fromUserId] : [];
    if ("toUserId" in value) people.push(value.toUserId);
    const isOwn = people.some((userId) => isUuid(userId, selfId.get()));
    if (isUuid(value.chatId, chatId) && !isOwn) tables.invites.delKey(id);
  }
}

export function applyTimelineState(
  world: World,
  timelineId: string,
  state: GetTimelineStateResponse,
): void {
  const { timelines, lastMessages, othersRead } = world.tables;
  world.absorb(state.bundle);
  if (state.timeline) upsertIfChanged(timelines, TimelineSchema, timelineId, state.timeline);
  if (state.lastMessage) {
    upsertIfChanged(lastMessages, MessageSchema, timelineId, state.lastMessage);
  }
  // An entry, even of 0, says that the timeline's state is known.
  const known = othersRead.get(timelineId);
  if (known === undefined || state.othersReadMaxId > known) {
    othersRead.setKey(timelineId, state.othersReadMaxId);
  }
}
