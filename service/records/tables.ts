/*
 * Describes how records are laid into columns, and from that single list derives the SQL layout,
 * the type `Tables` and the opened tables. A shape pairs a protobuf schema with functions that
 * work out each column from a record or from an owner given beside it. Callers get whole messages
 * back; the columns are there to look up, compare and sort by. `key` says how many leading columns
 * identify a row, so their order matters: `contacts.has(userId, otherId)` follows `user, contact`.
 */
import type { DescMessage } from "@bufbuild/protobuf";
import { ApplicationSchema } from "@proto/ulmera/v1/domain/activity_pb";
import { CallParticipantSchema, CallRoomSchema } from "@proto/ulmera/v1/domain/call_pb";
import {
  ChatBanSchema,
  ChatParticipantSchema,
  ChatRoleSchema,
  ChatSchema,
  ChatUserSettingsSchema,
  FolderSchema,
} from "@proto/ulmera/v1/domain/chat_pb";
import { ChatEventSchema, EventRsvpSchema } from "@proto/ulmera/v1/domain/event_pb";
import { InviteSchema } from "@proto/ulmera/v1/domain/invite_pb";
import { MediaFileSchema, SoundpackSchema, WebPageSchema } from "@proto/ulmera/v1/domain/media_pb";
import { NewsPostSchema } from "@proto/ulmera/v1/domain/news_pb";
import {
  NotificationSchema,
  NotificationStateSchema,
} from "@proto/ulmera/v1/domain/notification_pb";
import {
  DraftSchema,
  MessageSchema,
  PollSchema,
  PollVoteSchema,
  ReactionSchema,
  ScheduledMessageSchema,
  ThreadMetaSchema,
  TimelineSchema,
  TodoSchema,
} from "@proto/ulmera/v1/domain/timeline_pb";
import {
  BlockSchema,
  ContactSchema,
  UserSchema,
  UserSettingsSchema,
} from "@proto/ulmera/v1/domain/user_pb";
import { ChatStreamEvent_ReplyKeyboardChangedSchema } from "@proto/ulmera/v1/events/events_pb";
import { BotSchema } from "@proto/ulmera/v1/rpc/bot_pb";
import type { Database } from "../core/database";
import { idText } from "../core/ids";
import { RecordTable, type TableShape } from "../core/record-table";
import { firstLink } from "../messages/links";

/**
 * Ignores the record and answers with the second value, as in `settings.put(record, userId)`,
 * where it becomes the `user` column.
 */
const owner = (_: unknown, whose: string) => whose;
/**
 * SQLite has no boolean type of its own, so truth is kept as 1 and 0.
 */
const flag = (value: boolean) => (value ? 1 : 0);
/**
 * Returns its argument unchanged; the call lets TypeScript infer the schema of each entry and so
 * type the record in its column functions.
 */
const define = <Schema extends DescMessage>(shape: TableShape<Schema>) => shape;

/** Every table of records. `owner` stands for whose the record is, where it doesn't say so itself. */
const shapes = {
  users: define({
    name: "users",
    schema: UserSchema,
    key: 1,
    columns: {
      id: (user) => idText(user.id),
      kind: (user) => user.kind,
      // `Anna` is stored as `anna`, so spellings that differ in case meet in one value. An empty
      // handle turns into null, which equals nothing in SQL, so people without one don't share a
      // value.
      handle: (user) => user.handle.toLowerCase() || null,
      // Lowered in JavaScript, since SQLite's own `lower` by default changes ASCII letters alone
      // and would leave the capital in `Анна`.
      name: (user) => user.displayName.toLowerCase(),
      deleted: (user) => flag(user.deleted),
    },
    indexes: ["handle"],
  }),
  /** owner: the user. */
  settings: define({
    name: "settings",
    schema: UserSettingsSchema,
    key: 1,
    columns: { user: owner },
  }),
  /** Without their users. owner: whoever made the bot. */
  bots: define({
    name: "bots",
    schema: BotSchema,
    key: 1,
    columns: {
      id: (bot) => idText(bot.user?.id),
      owner,
      created: (bot) => bot.createdAtMs,
    },
    indexes: ["owner"],
  }),
  contacts: define({
    name: "contacts",
    schema: ContactSchema,
    key: 2,
    columns: { user: owner, contact: (contact) => idText(contact.contactUserId) },
    indexes: ["contact"],
  }),
  blocks: define({
    name: "blocks",
    schema: BlockSchema,
    key: 2,
    columns: { user: owner, blocked: (block) => idText(block.blockedUserId) },
    indexes: ["blocked"],
  }),
  chats: define({
    name: "chats",
    schema: ChatSchema,
    key: 1,
    columns: {
      id: (chat) => idText(chat.id),
      kind: (chat) => chat.kind,
      // Follows the rule of `users.handle`: `Launch` becomes `launch`, and a chat without a handle
      // has null.
      handle: (chat) => chat.handle.toLowerCase() || null,
      title: (chat) => chat.title.toLowerCase(),
      // A missing id reads as an empty text, and `||` makes that null, so chats without a parent
      // don't seem to share one.
      parent: (chat) => idText(chat.parentChatId) || null,
      owner: (chat) => idText(chat.ownerUserId) || null,
      timeline: (chat) => idText(chat.timelineId),
      call: (chat) => idText(chat.callId) || null,
      /** The two people of a direct chat, in the order of their ids. */
      pair: ({ dmUserAId, dmUserBId }) =>
        dmUserAId && dmUserBId ? [idText(dmUserAId), idText(dmUserBId)].sort().join(" ") : null,
    },
    indexes: ["handle", "parent", "owner", "timeline", "call", "pair"],
  }),
  /** Members; a topic's are those of its forum and are not repeated here. */
  participants: define({
    name: "participants",
    schema: ChatParticipantSchema,
    key: 2,
    columns: {
      chat: (participant) => idText(participant.chatId),
      // Second in the key, so going from a person to their chats relies on the index below;
      // `saveUser` looks them up that way.
      user: (participant) => idText(participant.userId),
    },
    indexes: ["user"],
  }),
  /** owner: the chat. */
  roles: define({
    name: "roles",
    schema: ChatRoleSchema,
    key: 2,
    columns: { chat: owner, id: (role) => idText(role.id) },
  }),
  /** owner: the chat. */
  bans: define({
    name: "bans",
    schema: ChatBanSchema,
    key: 2,
    columns: { chat: owner, user: (ban) => idText(ban.userId) },
  }),
  /** The keyboard that a bot has put into a chat. owner: the chat. */
  replyKeyboards: define({
    name: "reply_keyboards",
    schema: ChatStreamEvent_ReplyKeyboardChangedSchema,
    key: 1,
    columns: { chat: owner },
  }),
  folders: define({
    name: "folders",
    schema: FolderSchema,
    key: 2,
    columns: { user: owner, id: (folder) => idText(folder.id) },
  }),
  chatSettings: define({
    name: "chat_settings",
    schema: ChatUserSettingsSchema,
    key: 2,
    columns: { user: owner, chat: (settings) => idText(settings.chatId) },
  }),
  /** owner: the chat, also for the timeline of its call. */
  timelines: define({
    name: "timelines",
    schema: TimelineSchema,
    key: 1,
    columns: { id: (timeline) => idText(timeline.id), chat: owner },
    indexes: ["chat"],
  }),
  messages: define({
    name: "messages",
    schema: MessageSchema,
    key: 2,
    columns: {
      timeline: (message) => idText(message.timelineId),
      // Identifies a message only together with its timeline, hence the two-part key.
      id: (message) => message.msgId,
      sender: (message) => idText(message.senderUserId),
      // Deletion can be a mark on a row that stays, so a query for living messages needs this
      // condition.
      deleted: (message) => flag(message.isDeleted),
      pinned: (message) => flag(message.isPinned),
      // `??` replaces only a missing root; unlike `||`, it would keep the number 0.
      thread: (message) => message.threadRootMsgId ?? null,
      /** The message whose words are quoted in it. */
      quotes: ({ reply }) => (reply?.quote ? reply.toMsgId : null),
      album: ({ groupedId }) => idText(groupedId) || null,
      kind: (message) => message.contentKind,
      created: (message) => message.createdAtMs,
      // Worked out when the message is stored, so messages with links can be picked by a condition
      // without reading each text again. An edited text has to be put anew for the flag to follow.
      link: (message) => flag(firstLink(message.text) !== null),
      /** What a search looks through, beside the titles and file names of other tables. */
      words: (message) => message.text?.text.toLowerCase() ?? "",
      /** A list in JSON; null for most messages. */
      files: ({ fileIds }) => (fileIds.length > 0 ? JSON.stringify(fileIds.map(idText)) : null),
    },
    indexes: [
      "timeline, sender, id",
      "timeline, deleted, id, sender",
      "timeline, thread, id, deleted, sender",
      "timeline, pinned, id",
      "timeline, quotes",
      "timeline, album",
      "created, timeline, id",
    ],
  }),
  /** owner: the timeline, like those of to-do lists, votes and threads. */
  polls: define({
    name: "polls",
    schema: PollSchema,
    key: 2,
    columns: {
      timeline: owner,
      // The number means nothing without the timeline, which the poll doesn't name: whoever stores
      // a poll must pass the right one as owner.
      message: (poll) => poll.msgId,
      words: (poll) => poll.question?.text.toLowerCase() ?? "",
    },
  }),
  pollVotes: define({
    name: "poll_votes",
    schema: PollVoteSchema,
    key: 4,
    columns: {
      timeline: owner,
      message: (vote) => vote.msgId,
      // Part of the key, so each chosen option is a row: a person who picks options 1 and 3 has
      // two votes, and storing option 1 again meets the same row.
      option: (vote) => vote.optionId,
      user: (vote) => idText(vote.userId),
    },
  }),
  todos: define({
    name: "todos",
    schema: TodoSchema,
    key: 2,
    columns: {
      timeline: owner,
      message: (todo) => todo.msgId,
      words: (todo) => todo.title?.text.toLowerCase() ?? "",
    },
  }),
  threads: define({
    name: "threads",
    schema: ThreadMetaSchema,
    key: 2,
    columns: {
      timeline: owner,
      root: (thread) => thread.rootMsgId,
      lastReply: (thread) => thread.lastReplyAtMs,
    },
    indexes: ["timeline, lastReply, root"],
  }),
  reactions: define({
    name: "reactions",
    schema: ReactionSchema,
    key: 3,
    columns: {
      timeline: (reaction) => idText(reaction.timelineId),
      message: (reaction) => reaction.msgId,
      // The last part of the key: a person has one row for a message whatever the reaction is, so
      // a second put meets the first.
      user: (reaction) => idText(reaction.userId),
    },
  }),
  drafts: define({
    name: "drafts",
    schema: DraftSchema,
    key: 2,
    columns: { user: owner, timeline: (draft) => idText(draft.timelineId) },
  }),
  scheduled: define({
    name: "scheduled",
    schema: ScheduledMessageSchema,
    key: 1,
    columns: {
      id: (scheduled) => idText(scheduled.id),
      user: owner,
      // Indexed without the user, so what falls due can be found by time across all people.
      sendAt: (scheduled) => scheduled.sendAtMs,
    },
    indexes: ["user", "sendAt"],
  }),
  invites: define({
    name: "invites",
    schema: InviteSchema,
    key: 1,
    columns: {
      id: (invite) => idText(invite.id),
      // The name of the chosen case; an invite with none set gives an empty text.
      kind: (invite) => invite.kind.case ?? "",
      // Not every kind of invite has a `chatId`. `in` throws on undefined, so an empty object is
      // tested when no kind is chosen, and the answer is then null.
      chat: ({ kind }) => ("chatId" in (kind.value ?? {}) ? chatOf(kind.value) : null),
      sender: ({ kind }) => personOf(kind.value, "fromUserId"),
      receiver: ({ kind }) => personOf(kind.value, "toUserId"),
      secret: ({ kind }) => (kind.value && "secret" in kind.value ? kind.value.secret : null),
      expires: (invite) => invite.expiresAtMs,
    },
    indexes: ["chat", "sender", "receiver", "secret", "expires"],
  }),
  notifications: define({
    name: "notifications",
    schema: NotificationSchema,
    key: 2,
    columns: {
      user: owner,
      id: (notification) => idText(notification.id),
      // Stands before the id in the index, so a person's notifications can be read by last update,
      // with the id settling equal times.
      updated: (notification) => notification.updatedAtMs,
      read: (notification) => flag(notification.isRead),
      invite: (notification) => idText(notification.invite?.id) || null,
      chat: (notification) => idText(notification.chatId) || null,
      // A number, so `??` is enough, where the ids beside it need `||` to catch the empty text.
      message: (notification) => notification.msgId ?? null,
      event: (notification) => idText(notification.eventId) || null,
      news: (notification) => idText(notification.newsId) || null,
    },
    indexes: ["user, updated, id", "invite", "chat, message", "event", "news"],
  }),
  /** Meetings; the log of changes has the plain name. */
  chatEvents: define({
    name: "chat_events",
    schema: ChatEventSchema,
    key: 1,
    columns: {
      id: (event) => idText(event.id),
      chat: (event) => idText(event.chatId),
      starts: (event) => event.startsAtMs,
    },
    indexes: ["chat, starts"],
  }),
  /** An answer for a whole event has the occurrence 0. */
  rsvps: define({
    name: "rsvps",
    schema: EventRsvpSchema,
    key: 3,
    columns: {
      event: (rsvp) => idText(rsvp.eventId),
      user: (rsvp) => idText(rsvp.userId),
      // Null would not do as a part of the key, because SQL treats two nulls as different: two
      // answers of one person to a whole event could become two rows. With 0 the second meets the
      // first.
      occurrence: (rsvp) => rsvp.occurrenceAtMs ?? 0n,
    },
    indexes: ["user"],
  }),
  /** What a person has seen of their notifications; the count is made when it is asked for. */
  notificationStates: define({
    name: "notification_states",
    schema: NotificationStateSchema,
    key: 1,
    columns: { user: owner },
  }),
  newsPosts: define({
    name: "news_posts",
    schema: NewsPostSchema,
    key: 1,
    columns: {
      id: (post) => idText(post.id),
      pinned: (post) => flag(post.pinned),
      // A post without a time of publication is placed by when it was made.
      published: (post) => post.publishedAtMs ?? post.createdAtMs,
    },
  }),
  /** owner: what clients know the program by. */
  applications: define({
    name: "applications",
    schema: ApplicationSchema,
    key: 1,
    columns: { id: (application) => idText(application.id), key: owner },
    indexes: ["key"],
  }),
  files: define({
    name: "files",
    schema: MediaFileSchema,
    key: 1,
    columns: { id: (file) => idText(file.id), name: (file) => file.fileName.toLowerCase() },
  }),
  webPages: define({
    name: "web_pages",
    schema: WebPageSchema,
    key: 1,
    columns: { id: (page) => idText(page.id) },
  }),
  soundpacks: define({
    name: "soundpacks",
    schema: SoundpackSchema,
    key: 1,
    columns: { id: (pack) => idText(pack.id), owner },
    indexes: ["owner"],
  }),
  /** owner: the chat. */
  calls: define({
    name: "calls",
    schema: CallRoomSchema,
    key: 1,
    columns: {
      id: (call) => idText(call.id),
      chat: owner,
      // The call has a timeline of its own, whose row in `timelines` belongs to the chat; the
      // index here leads from that timeline back to the call.
      timeline: (call) => idText(call.timelineId),
    },
    indexes: ["timeline"],
  }),
  /** Their rows stand in the order in which people came: so the room lists them, too. */
  callParticipants: define({
    name: "call_participants",
    schema: CallParticipantSchema,
    key: 2,
    columns: {
      call: (participant) => idText(participant.callId),
      user: (participant) => idText(participant.userId),
    },
    indexes: ["user"],
  }),
};

/**
 * The cast hides a wrong type from the compiler, so the caller tests for `chatId` first.
 */
function chatOf(value: object | undefined): string | null {
  return idText((value as { chatId?: Parameters<typeof idText>[0] }).chatId) || null;
}

/**
 * The cast promises nothing about the field: for a kind without `fromUserId` the access yields
 * undefined, `idText` an empty text, and the result is null. An invite with no kind chosen ends
 * the same way.
 */
function personOf(value: object | undefined, field: "fromUserId" | "toUserId"): string | null {
  const people = value as { [name in typeof field]?: Parameters<typeof idText>[0] } | undefined;
  return idText(people?.[field]) || null;
}

type Shapes = typeof shapes;
/**
 * Follows from `shapes`, so a new entry there is typed here at once, with its own schema.
 */
export type Tables = {
  [Name in keyof Shapes]: RecordTable<Shapes[Name]["schema"]>;
};

/** The statements that make an empty database. */
export const recordLayout = Object.values(shapes)
  .map((shape) => RecordTable.layout(shape as TableShape<DescMessage>))
  .join("\n");

/**
 * The property takes the entry's name, which may differ from the SQL name: `chatEvents` opens
 * `chat_events`. `Object.fromEntries` loses which table goes with which name, so the cast restores
 * that, unchecked.
 */
export const openTables = (database: Database): Tables =>
  Object.fromEntries(
    Object.entries(shapes).map(([name, shape]) => [
      name,
      new RecordTable(database, shape as TableShape<DescMessage>),
    ]),
  ) as unknown as Tables;
