import { type BotCommand, BotCommandSchema } from "@proto/ulmera/v1/domain/bot_pb";
import { type CallParticipant, CallRoomSchema } from "@proto/ulmera/v1/domain/call_pb";
import {
  type ChatParticipant,
  ChatParticipantSchema,
  type ChatRole,
  ChatRoleSchema,
  ChatSchema,
  ChatUserSettingsSchema,
  FolderSchema,
} from "@proto/ulmera/v1/domain/chat_pb";
import type { ChatEvent, EventRsvp } from "@proto/ulmera/v1/domain/event_pb";
import { InviteSchema } from "@proto/ulmera/v1/domain/invite_pb";
import { MediaFileSchema, type Soundpack, WebPageSchema } from "@proto/ulmera/v1/domain/media_pb";
import type { NewsPost } from "@proto/ulmera/v1/domain/news_pb";
import { NotificationSchema } from "@proto/ulmera/v1/domain/notification_pb";
import {
  DraftSchema,
  type Message_ReplyKeyboard,
  Message_ReplyKeyboardSchema,
  MessageSchema,
  ReadStateSchema,
  ScheduledMessageSchema,
  TimelineSchema,
} from "@proto/ulmera/v1/domain/timeline_pb";
import { BlockSchema, ContactSchema, UserSchema } from "@proto/ulmera/v1/domain/user_pb";
import type { Presence, TypingKind } from "@proto/ulmera/v1/events/ephemeral_pb";
import { TableStore } from "@/lib/store/table-store";
import { type Codec, jsonCodec, protoArrayCodec, protoCodec } from "../cache/codecs";
import { windowCodec } from "../cache/window-codec";
import { OwnedTable } from "./owned-table";
import type { TimelineWindow } from "./timeline-window";

/** What a bot has put in place of the keyboard of a chat. */
export type ReplyKeyboardEntry = { botId: string; keyboard: Message_ReplyKeyboard };

/** Somebody who is writing, recording or uploading right now. */
export type TypingEntry = { userId: string; kind: TypingKind; expiresAtMs: number };

type TableKind<Row> = {
  /** How the offline cache stores the rows; null for tables that live in memory only. */
  codec: Codec<Row> | null;
  /** Survives `reset`: the rows are rewritten when the chat is asked for again. */
  keptByReset: boolean;
};

const persisted = <Row>(codec: Codec<Row>): TableKind<Row> => ({ codec, keptByReset: false });
const kept = <Row>(codec: Codec<Row>): TableKind<Row> => ({ codec, keptByReset: true });
const inMemory = <Row>(): TableKind<Row> => ({ codec: null, keptByReset: false });

const keyboardJson = jsonCodec<{ botId: string; kb: Uint8Array }>();
const keyboardBytes = protoCodec(Message_ReplyKeyboardSchema);
const replyKeyboardCodec: Codec<ReplyKeyboardEntry> = {
  encode: ({ botId, keyboard }) =>
    keyboardJson.encode({ botId, kb: keyboardBytes.encode(keyboard) }),
  decode(bytes) {
    const { botId, kb } = keyboardJson.decode(bytes);
    return { botId, keyboard: keyboardBytes.decode(kb) };
  },
};

/**
 * Every table of the world; reset, cache, mirror and the screens' read access walk this list. The
 * persisted ones stand first, in the order in which a start brings them back: what the chat list
 * shows, then the rest, and the windows last. Keys are ids as text; of what, says the comment where
 * it isn't the row's.
 */
export const worldTables = {
  chats: persisted(protoCodec(ChatSchema)),
  users: persisted(protoCodec(UserSchema)),
  /** By timeline: the newest message known. */
  lastMessages: persisted(protoCodec(MessageSchema)),
  /** By timeline: the user's own. */
  readStates: persisted(protoCodec(ReadStateSchema)),
  /** By timeline. */
  drafts: persisted(protoCodec(DraftSchema)),
  /** By chat. */
  chatSettings: persisted(protoCodec(ChatUserSettingsSchema)),
  /** By the other person. */
  contacts: persisted(protoCodec(ContactSchema)),
  /** The rooms alone: who is in them is told anew. */
  calls: persisted(protoCodec(CallRoomSchema)),
  folders: persisted(protoCodec(FolderSchema)),
  files: persisted(protoCodec(MediaFileSchema)),
  /** By timeline. */
  windows: persisted<TimelineWindow>(windowCodec),
  timelines: persisted(protoCodec(TimelineSchema)),
  webPages: persisted(protoCodec(WebPageSchema)),
  /** By the blocked person. */
  blocks: persisted(protoCodec(BlockSchema)),
  /** By timeline: the highest message that anybody else has read. */
  othersRead: persisted(jsonCodec<bigint>()),
  /** By chat. */
  chatRoles: persisted<readonly ChatRole[]>(protoArrayCodec(ChatRoleSchema)),
  /** By chat. */
  botCommands: kept<readonly BotCommand[]>(protoArrayCodec(BotCommandSchema)),
  /** By chat. */
  replyKeyboards: kept(replyKeyboardCodec),
  /** By chat: the user's own membership. */
  chatMe: persisted(protoCodec(ChatParticipantSchema)),
  /** By chat. */
  participantsCount: persisted(jsonCodec<number>()),
  /** By chat. */
  participants: kept<readonly ChatParticipant[]>(protoArrayCodec(ChatParticipantSchema)),
  /** Received ones and those of the user's chats. */
  invites: persisted(protoCodec(InviteSchema)),
  notifications: persisted(protoCodec(NotificationSchema)),
  scheduled: persisted(protoCodec(ScheduledMessageSchema)),
  soundpacks: inMemory<Soundpack>(),
  /** By call. */
  callParticipants: inMemory<readonly CallParticipant[]>(),
  events: inMemory<ChatEvent>(),
  /** By chat: all its events and answers are here, and its stream keeps them so. */
  listedEvents: inMemory<true>(),
  /** By `rsvpKey`: the user's own answers. */
  myRsvps: inMemory<EventRsvp>(),
  /** By event: everybody's answers. */
  eventRsvps: inMemory<readonly EventRsvp[]>(),
  /** By person. */
  presence: inMemory<Presence>(),
  /** By timeline. */
  typing: inMemory<readonly TypingEntry[]>(),
  news: inMemory<NewsPost>(),
  /** By timeline: grows whenever lists made from its messages may be out of date. */
  timelineRevisions: inMemory<number>(),
  /** By timeline: the same for its pinned messages. */
  pinRevisions: inMemory<number>(),
  /**
   * By `messageKey`: what was deleted since the client began. Lists from before hold messages that
   * no window has.
   */
  deletedMessages: inMemory<true>(),
};

export type WorldTableName = keyof typeof worldTables;
export type WorldRow<Name extends WorldTableName> =
  (typeof worldTables)[Name] extends TableKind<infer Row> ? Row : never;
export type WorldTables = {
  readonly [Name in WorldTableName]: Name extends "drafts" | "readStates"
    ? OwnedTable<WorldRow<Name>>
    : TableStore<WorldRow<Name>>;
};

export const worldTableNames = Object.keys(worldTables) as WorldTableName[];

export const makeWorldTables = (): WorldTables => ({
  ...(Object.fromEntries(worldTableNames.map((name) => [name, new TableStore()])) as WorldTables),
  drafts: new OwnedTable(),
  readStates: new OwnedTable(),
});
