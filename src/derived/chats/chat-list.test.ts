/*
 * Checks order, texts, counters, folder membership and object identity of chat rows by writing
 * records straight into the tables of a fresh `TestClient` and reading the derived rows back.
 * Small helpers do the writing, and the reading ones ask the derived list anew on each call, so a
 * test can write, look, write again and look again. Last messages, drafts and read states are
 * keyed by timeline id, but settings by chat id. A chat therefore has to be added before anything
 * is said or drafted in it.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { CallRoomSchema } from "@proto/ulmera/v1/domain/call_pb";
import {
  ChatKind,
  type ChatSchema,
  ChatUserSettingsSchema,
  FolderSchema,
} from "@proto/ulmera/v1/domain/chat_pb";
import {
  ContentKind,
  DraftSchema,
  MessageSchema,
  PollSchema,
  ReadStateSchema,
} from "@proto/ulmera/v1/domain/timeline_pb";
import { ContactSchema } from "@proto/ulmera/v1/domain/user_pb";
import { beforeEach, expect, test, vi } from "vitest";
import { emptyWindow } from "@/client/world/timeline-window";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { idOf, makeUser, TestClient } from "@/shell/testing/test-client";
import { chatListRows, folderRows, forumTopicRows } from "./chat-list";
import { ALL_FOLDER_ID, ARCHIVE_FOLDER_ID, CONTACTS_FOLDER_ID } from "./chat-list-row";

const anna = makeUser({ displayName: "Anna Lind" });
const minute = 60_000;

let client: TestClient;
let tables: TestClient["world"]["tables"];
beforeEach(() => {
  client = new TestClient();
  tables = client.world.tables;
  tables.users.setKey(idOf(anna), anna);
});

/**
 * Looked up in the table at each call; a chat that isn't there gives an empty key instead of an
 * error.
 */
const timelineOf = (chatId: string) => uuidToString(tables.chats.get(chatId)?.timelineId) ?? "";

type Fields = MessageInitShape<typeof ChatSchema>;
type Last = { at?: number } & Omit<MessageInitShape<typeof MessageSchema>, "$typeName">;

/** A chat whose title is the given one, and whose last message is Anna's. */
function add(title: string, { at = 0, ...message }: Last = {}, fields: Fields = {}): string {
  const chatId = client.addChat({ title, ...fields });
  // Leaving `at` out stores no last message at all, which is how the tests get a chat without
  // messages.
  if (at > 0) say(chatId, at, message);
  return chatId;
}

function say(chatId: string, at: number, message: Last = {}): void {
  // `message` is spread last, so a case can replace Anna and the text or add an action. Unless a
  // case gives another, the message id is 1, which the poll test counts on.
  const shown = { senderUserId: anna.id, text: { text: `at ${at}` }, ...message };
  const stored = create(MessageSchema, { msgId: 1n, createdAtMs: BigInt(at), ...shown });
  tables.lastMessages.setKey(timelineOf(chatId), stored);
}

/**
 * Writes a whole new record, so a second call for the same chat drops the fields that the first
 * one set.
 */
const settings = (chatId: string, fields: MessageInitShape<typeof ChatUserSettingsSchema>) =>
  tables.chatSettings.setKey(chatId, create(ChatUserSettingsSchema, fields));
/**
 * Takes a timeline id and not a chat id, because a call has a read state too without being a chat.
 */
const unread = (timelineId: string, unreadCount: number, unreadMentionsCount = 0) =>
  tables.readStates.setKey(
    timelineId,
    create(ReadStateSchema, { unreadCount, unreadMentionsCount }),
  );
const draft = (chatId: string, text: string) =>
  tables.drafts.setKey(timelineOf(chatId), create(DraftSchema, { text: { text } }));

const rows = () => chatListRows(client.asClient()).get();
const titles = () => rows().map(({ title }) => title);
const rowOf = (chatId: string) => {
  const row = rows().find((one) => one.chatId === chatId);
  if (!row) throw new Error("no such row");
  return row;
};
/**
 * A function, since the client and its `selfId` are new for each test.
 */
const direct = (): Fields => ({
  kind: ChatKind.DIRECT,
  dmUserAId: uuidFromString(client.selfId),
  dmUserBId: anna.id,
});

test("the last pinned chat stands first, then the last active one; a draft moves nothing", () => {
  const [quiet, busy] = [add("quiet", { at: 10 }), add("busy", { at: 30 })];
  const [pinned, alsoPinned] = [add("pinned", { at: 4 }), add("also pinned", { at: 5 })];
  // Without messages a chat goes by its age, which its id tells: 20.
  add("empty", {}, { id: uuidFromString("00000000-0014-7000-8000-000000000000") });
  // With nothing pinned, the activity times 30, 20, 10, 5 and 4 alone give this order.
  expect(titles()).toEqual(["busy", "empty", "quiet", "also pinned", "pinned"]);
  // A pin at 0 must count as a pin. Both have the same one, so the place in the table decides:
  // "pinned" was added first and stays ahead, although "also pinned" was active later. "quiet"
  // with its pin at 7 goes above both.
  settings(pinned, { pinnedAtMs: 0n });
  settings(alsoPinned, { pinnedAtMs: 0n });
  settings(quiet, { pinnedAtMs: 7n });
  draft(busy, "wait");
  expect(titles()).toEqual(["quiet", "pinned", "also pinned", "busy", "empty"]);
});

// Each case makes its chat inside a function because the table is built while the file loads,
// before `beforeEach` has made a client and before `own` further down has a value.
test.each<[string, () => string, string]>([
  ["nothing", () => add("x"), "·No messages yet"],
  ["another's message", () => add("x", { at: 1 }), "Anna·at 1"],
  ["a stranger's", () => add("x", { at: 1, senderUserId: makeUser().id }), "Unknown·at 1"],
  ["the user's own, between two", () => own(direct()), "You·at 1"],
  ["another's, between two", () => add("x", { at: 1 }, direct()), "·at 1"],
  ["a topic's", () => add("x", { at: 1 }, { kind: ChatKind.TOPIC }), "·at 1"],
  [
    "a draft before a message",
    () => {
      // The draft takes the place of the message and also removes "Anna" from the row, as these
      // words aren't hers.
      const chatId = add("x", { at: 1 });
      draft(chatId, "wait");
      return chatId;
    },
    "·wait",
  ],
  [
    "what somebody unknown did",
    () =>
      add("x", {
        at: 1,
        senderUserId: makeUser().id,
        action: { kind: { case: "memberLeft", value: {} } },
      }),
    "·Someone left the group",
  ],
  ["an action without words", () => add("x", { at: 1, action: {} }), "·Service message"],
])("a row says %s", (_, makeChat, expected) => {
  const { senderName, messageText } = rowOf(makeChat());
  expect(`${senderName}·${messageText}`).toBe(expected);
});

const own = (fields: Fields) =>
  add("x", { at: 1, senderUserId: uuidFromString(client.selfId) }, fields);

test("a poll is called by its question as soon as its messages are loaded", () => {
  const chatId = add("x", { at: 1, contentKind: ContentKind.POLL });
  // The last message tells only its kind; the question is known once the window of the timeline
  // holds the poll.
  expect(rowOf(chatId).messageText).toBe("📊 Poll");
  const question = { text: "Where to?" };
  // Polls are keyed by message id as a decimal string, here the 1 that `say` gives.
  const polls = new Map([["1", create(PollSchema, { question })]]);
  tables.windows.setKey(timelineOf(chatId), { ...emptyWindow(), polls });
  expect(rowOf(chatId).messageText).toBe("📊 Poll: Where to?");
});

test("a forum speaks with its most active topic, and counts what waits in all that it shows", () => {
  const forumId = add("Forum", { at: 20 }, { kind: ChatKind.FORUM });
  const inForum = { kind: ChatKind.TOPIC, parentChatId: uuidFromString(forumId) };
  const topics = [30, 20, 10].map((at) => add(`topic ${at}`, { at }, inForum));
  // At 40 this would be the most active topic, so it would change the text, the preview and the
  // counters if hidden topics weren't left out.
  const hidden = add("hidden", { at: 40 }, { ...inForum, isHidden: true });
  for (const chatId of [forumId, ...topics, hidden]) unread(timelineOf(chatId), 2, 1);
  const callTimelineId = randomUuid();
  const call = create(CallRoomSchema, { timelineId: uuidFromString(callTimelineId) });
  const callId = randomUuid();
  const forum = tables.chats.get(forumId);
  // The forum names a call that isn't in the table yet, so the unread message in the call's
  // timeline can't be found until the call is stored below.
  if (forum) tables.chats.setKey(forumId, { ...forum, callId: uuidFromString(callId) });
  unread(callTimelineId, 1);
  const shown = () => {
    const { forumTopicsPreview, lastAtMs, messageText, unreadCount, unreadMentions } =
      rowOf(forumId);
    const preview = forumTopicsPreview.map(({ title }) => title).join();
    return [messageText, lastAtMs, preview, unreadCount, unreadMentions];
  };
  // The topic's message at 30 is later than the forum's own at 20. Unread are 2 of the forum and 2
  // of each of three visible topics, 8 in all; mentions are 1 + 3 = 4.
  expect(shown()).toEqual(["at 30", 30, "topic 30,topic 20", 8, 4]);
  tables.calls.setKey(callId, call);
  say(forumId, 30);
  expect(shown()).toEqual(["at 30", 30, "topic 30,topic 20", 9, 4]);
  // A new topic is active, but says nothing yet.
  add("new", {}, inForum);
  // The new topic comes first by its age but has no message, so the forum's own is shown. The
  // preview holds two topics, which pushes "topic 20" out.
  say(forumId, 50);
  expect(shown()).toEqual(["at 50", 50, "new,topic 30", 9, 4]);
  const order = forumTopicRows(client.asClient(), forumId).get();
  expect(order.map(({ title }) => title)).toEqual(["new", "topic 30", "topic 20", "topic 10"]);
});

test("a folder shows its chats, the archive what was put away", () => {
  const archived = add("archived", { at: 3 });
  const listed = add("listed", { at: 2 }, direct());
  add("other", { at: 1 });
  add("topic", { at: 4 }, { kind: ChatKind.TOPIC });
  settings(archived, { isArchived: true });
  // The chat "listed" is a direct one with Anna, so this makes it a contact's chat; its row bears
  // her name and not the stored title.
  tables.contacts.setKey(idOf(anna), create(ContactSchema));
  const chatIds = [archived, listed].map(uuidFromString);
  tables.folders.setKey("work", create(FolderSchema, { chatIds }));
  const titlesIn = (folderId: string | null) =>
    folderRows(client.asClient(), folderId)
      .get()
      .map(({ title }) => title)
      .join();
  // "gone" is in no table and shows the same as all chats. The folder "work" holds the archived
  // chat too, yet only the archive shows it, and the topic stands in none of them.
  const folders = [ALL_FOLDER_ID, "gone", "work", CONTACTS_FOLDER_ID, ARCHIVE_FOLDER_ID];
  expect(folders.map(titlesIn)).toEqual([
    "Anna Lind,other",
    "Anna Lind,other",
    "Anna Lind",
    "Anna Lind",
    "archived",
  ]);
});

test("a row stays the same object until something of it changes; muting ends by itself", () => {
  // The clock has to be faked before the first row is read, so that the end of the muting, one
  // minute ahead, hangs on the fake timers.
  vi.useFakeTimers({ now: 100 * minute });
  const [muted, other] = [add("muted", { at: 2 }), add("other", { at: 1 })];
  settings(muted, { mutedUntilMs: BigInt(101 * minute) });
  const before = rows();
  expect(before.map(({ isMuted }) => isMuted)).toEqual([true, false]);
  const boris = makeUser({ displayName: "Boris" });
  // Neither write touches what the rows show: Boris wrote nothing, and of Anna the rows use only
  // the name, as no chat here is direct. The list must therefore remain the very same array.
  tables.users.setKey(idOf(boris), boris);
  tables.users.setKey(idOf(anna), { ...anna, bio: "hello" });
  expect(rows()).toBe(before);
  // No table is written here; time alone ends the muting. The list is made anew, but the row of
  // the other chat is still the old object.
  vi.advanceTimersByTime(minute);
  expect(rowOf(muted).isMuted).toBe(false);
  expect(rowOf(other)).toBe(before[1]);
  vi.useRealTimers();
});
