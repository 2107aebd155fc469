// @vitest-environment happy-dom
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { ActivityType } from "@proto/ulmera/v1/domain/activity_pb";
import { CallRoomSchema } from "@proto/ulmera/v1/domain/call_pb";
import { ChatKind, ChatUserSettingsSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { NotificationKind, NotificationSchema } from "@proto/ulmera/v1/domain/notification_pb";
import { type Message, MessageSchema, ReadStateSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { ContactSchema } from "@proto/ulmera/v1/domain/user_pb";
import { PresenceSchema } from "@proto/ulmera/v1/events/ephemeral_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { incomingCallStore } from "@/derived/calls/incoming-call";
import { hourMs } from "@/lib/durations";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { changeNavigation } from "@/shell/navigation/navigation-state";
import { notificationPermission } from "@/shell/notifications/permission";
import { idOf, makeUser, TestClient } from "@/shell/testing/test-client";
import { uiSounds } from "@/shell/ui-sounds";
import { SyncPhase } from "@/wire/phases";
import { composeNotifications } from "./compose-notifications";
import { toastDurationOf } from "./notification-toast";
import { showUnreadTitle } from "./unread-title";

const kira = makeUser({ displayName: "Kira" });
const shown: string[] = [];
/**
 * Keeps each web notification as one "title | body" string, in the order they are made.
 */
class WebNotification {
  constructor(title: string, { body }: NotificationOptions) {
    shown.push(`${title} | ${body}`);
  }
}
const showToast = vi.fn();

let client: TestClient;
let stop: () => void;
let isFocused: boolean;
beforeEach(() => {
  // The clock is set before composeNotifications runs, because its sinceMs defaults to the current
  // time.
  vi.useFakeTimers({ now: new Date(2026, 4, 8, 9) });
  vi.stubGlobal("Notification", WebNotification);
  notificationPermission.set("granted");
  isFocused = false;
  // Reads the variable at each call, so a test can change the focus midway.
  vi.spyOn(document, "hasFocus").mockImplementation(() => isFocused);
  vi.spyOn(uiSounds.messageReceived, "play").mockReturnValue();
  client = new TestClient();
  client.stores.users.setKey(idOf(kira), kira);
  stop = composeNotifications(showToast)(client.asClient());
});
afterEach(() => {
  stop();
  // Empties the array in place, as the class above writes to this same one.
  shown.length = 0;
  showToast.mockReset();
  changeNavigation({ selectedChatId: null });
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * The async variant also lets promises settle between timers, which imports, claims and pictures
 * need.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const timelineOf = (chatId: string) =>
  uuidToString(client.stores.chats.get(chatId)?.timelineId) ?? "";
const soundCount = () => vi.mocked(uiSounds.messageReceived.play).mock.calls.length;

/**
 * Makes a message the last one of its timeline, written by Kira at the faked current time unless
 * the fields say otherwise. A second call with the same id acts as an edit, a higher id as a new
 * message.
 */
function say(timelineId: string, id: number, text: string, fields: Partial<Message> = {}): void {
  const message = create(MessageSchema, {
    msgId: BigInt(id),
    senderUserId: kira.id,
    createdAtMs: BigInt(Date.now()),
    text: { text },
  });
  client.stores.lastMessages.setKey(timelineId, { ...message, ...fields });
}
/**
 * Marks everything up to and including the id as read.
 */
const read = (timelineId: string, id: number) =>
  client.stores.readStates.setKey(
    timelineId,
    create(ReadStateSchema, { lastReadMsgId: BigInt(id) }),
  );
/**
 * Puts a notification from Kira into the store. A repeated id replaces the earlier one, which is
 * how a growing count is played.
 */
function ring(fields: MessageInitShape<typeof NotificationSchema>): void {
  const notification = create(NotificationSchema, {
    id: uuidFromString(randomUuid()),
    actorUserIds: [kira.id ?? {}],
    count: 1,
    updatedAtMs: BigInt(Date.now()),
    ...fields,
  });
  client.stores.notifications.setKey(uuidToString(notification.id) ?? "", notification);
}

test("what came while the announcer was still loading is told, and nothing older", async () => {
  // Ends the delivery begun in beforeEach, so that what is shown comes from the one started below.
  stop();
  const [old, fresh] = [client.addChat({ title: "Walks" }), client.addChat({ title: "Films" })];
  say(timelineOf(old), 1, "Before");
  await pass(10);
  // The first message is 10 ms older than this and is left out. The second is written at exactly
  // this time and counts, since only smaller times are dropped.
  const sinceMs = Date.now();
  say(timelineOf(fresh), 1, "Meanwhile");
  await pass(1500);
  stop = composeNotifications(showToast)(client.asClient(), sinceMs);
  await pass(1000);
  expect(shown).toEqual(["Films | Kira: Meanwhile"]);
  // Another tab may have told of it long ago.
  stop();
  // With focus a live message would play a sound. These were in the store before the listening
  // began, so they are announced as late and stay silent.
  isFocused = true;
  stop = composeNotifications(showToast)(client.asClient(), sinceMs);
  await pass(1000);
  expect(soundCount()).toBe(0);
});

test("a message names its sender and its chat, wherever it was written", async () => {
  const group = client.addChat({ title: "Walks" });
  const direct = client.addChat({
    kind: ChatKind.DIRECT,
    dmUserAId: uuidFromString(client.selfId),
    dmUserBId: kira.id,
  });
  // The call has a timeline of its own, linked to the chat through callId. Its messages are
  // therefore titled as call chat, followed by the name of the chat.
  const [callId, callTimelineId] = [randomUuid(), randomUuid()];
  client.stores.calls.setKey(
    callId,
    create(CallRoomSchema, { timelineId: uuidFromString(callTimelineId) }),
  );
  client.addChat({ title: "Studio", callId: uuidFromString(callId) });
  say(timelineOf(group), 1, "Hi all");
  say(timelineOf(direct), 1, "Hi you");
  say(callTimelineId, 1, "Louder");
  // One's own message is dropped by its sender, so it adds no fourth entry.
  say(timelineOf(group), 2, "", { senderUserId: uuidFromString(client.selfId) });
  await pass(1000);
  expect(shown).toEqual([
    "Walks | Kira: Hi all",
    "Kira | Hi you",
    "Call chat · Studio | Kira: Louder",
  ]);
  // Editing or deleting the last message says nothing new.
  say(timelineOf(direct), 1, "Hello you");
  // Id 1 of this timeline is already known, and only a higher id passes as new.
  await pass(1000);
  expect(shown).toHaveLength(3);
});

test("nothing is said of what was read or taken back meanwhile, or by another tab", async () => {
  const [a, b, c] = [client.addChat(), client.addChat(), client.addChat()].map(timelineOf) as [
    string,
    string,
    string,
  ];
  say(a, 1, "read on the phone");
  say(b, 1, "deleted");
  // Short enough that nothing has been said yet: the read mark and the deletion below still arrive
  // before the words are composed.
  await pass(300);
  read(a, 1);
  say(b, 1, "", { isDeleted: true });
  await pass(1000);
  // The claim for the third message is refused, as if another tab had it already.
  client.claimWord.mockResolvedValueOnce(false);
  say(c, 1, "told by another tab");
  await pass(1000);
  expect(shown).toEqual([]);
});

test("a mention and its message are one, and only the mention gets through a muted chat", async () => {
  const [loud, muted] = [client.addChat({ title: "Loud" }), client.addChat({ title: "Muted" })];
  const mutedUntilMs = BigInt(Date.now() + hourMs);
  client.stores.chatSettings.setKey(muted, create(ChatUserSettingsSchema, { mutedUntilMs }));
  const { MENTION, REACTION } = NotificationKind;
  // Message and mention share id 7 in both chats. In the loud one the two become one entry with
  // the words of the message. In the muted one the message yields null, so the words of the
  // mention remain.
  for (const chatId of [loud, muted]) {
    say(timelineOf(chatId), 7, "@anna");
    ring({ kind: MENTION, chatId: uuidFromString(chatId), msgId: 7n, snippet: "@anna" });
  }
  await pass(1000);
  expect(shown).toEqual(["Loud | Kira: @anna", "Muted | Kira mentioned you: @anna"]);

  const id = uuidFromString(randomUuid());
  // The reaction is to message 3, below the read mark of 7, and is told all the same. Sent again
  // under the same id with count 2, it is told anew as Kira and 1 more.
  const reaction = { id, kind: REACTION, chatId: uuidFromString(loud), msgId: 3n, emoji: "🔥" };
  read(timelineOf(loud), 7);
  ring(reaction);
  await pass(1000);
  ring({ ...reaction, count: 2 });
  await pass(1000);
  expect(shown.slice(2)).toEqual(["Loud | Kira reacted 🔥", "Loud | Kira and 1 more reacted 🔥"]);
});

test("whoever is banned from the open chat is told", () => {
  isFocused = true;
  const chatId = randomUuid();
  changeNavigation({ selectedChatId: chatId });
  ring({ kind: NotificationKind.BANNED, chatId: uuidFromString(chatId), snippet: "Hikes" });
  // Checked without moving the clock: the toast has to come at once, and although the chat is
  // selected.
  expect(showToast).toHaveBeenCalledOnce();
});

test("an invitation of one's own is shown too, and waits for nobody", () => {
  isFocused = true;
  for (const actorId of [idOf(kira), client.selfId]) {
    ring({
      kind: NotificationKind.INVITE,
      invite: { kind: { case: "chatInvite", value: {} } },
      actorUserIds: [uuidFromString(actorId)],
    });
  }
  const shownOnes = showToast.mock.calls.map(([notification]) => notification);
  // Kira's invitation stays until it is answered, the user's own goes after 8 seconds.
  expect(shownOnes.map(toastDurationOf)).toEqual([Number.POSITIVE_INFINITY, 8000]);
});

test("who looks at the app hears messages, and sees mentions unless the chat is open", async () => {
  isFocused = true;
  const [open, other] = [client.addChat(), client.addChat()];
  changeNavigation({ selectedChatId: open });
  for (const chatId of [open, other]) {
    say(timelineOf(chatId), 1, "@anna");
    ring({ kind: NotificationKind.MENTION, chatId: uuidFromString(chatId), msgId: 1n });
  }
  // One sound for each of the two messages, the open chat included. Of the two mentions just the
  // one in the other chat becomes a toast.
  expect(soundCount()).toBe(2);
  expect(showToast.mock.calls).toMatchObject([[{ chatId: uuidFromString(other) }]]);
  // The other tabs stay silent.
  const told = new Set(client.claimWord.mock.calls.map(([about]) => about));
  // The set folds repeated claims together. A mention claims the same key as its message, so two
  // keys remain for four pieces of news.
  expect([...told]).toEqual([open, other].map((chatId) => `${timelineOf(chatId)}:1`));
  // Waits to show that no web notification follows later while the app has focus.
  await pass(5000);
  expect(shown).toEqual([]);
});

test("after a night away only what is still unread is said, when everything has come", async () => {
  const chats = Array.from({ length: 9 }, (_, index) => client.addChat({ title: `Chat ${index}` }));
  // An hour after the start, so the messages below count as written while the line was down.
  const night = Date.now() + hourMs;
  client.stores.syncPhase.set(SyncPhase.Reconnecting);
  await pass(9 * hourMs);
  client.stores.syncPhase.set(SyncPhase.Live);
  // Fifty rounds of 100 ms spread the catching up over five seconds, with ids rising in all nine
  // chats. Nothing may be said in that time, since the read marks have not come yet.
  for (let id = 1; id <= 50; id++) {
    for (const chatId of chats) {
      say(timelineOf(chatId), id, `Message ${id}`, { createdAtMs: BigInt(night + id) });
    }
    await pass(100);
  }
  ring({ kind: NotificationKind.MENTION, chatId: uuidFromString(chats[0] ?? ""), msgId: 9n });
  expect(shown).toEqual([]);
  // The line breaks before the service tells what was read.
  client.stores.syncPhase.set(SyncPhase.Reconnecting);
  // A whole minute without a line must not use up the waiting. Otherwise chats that were read
  // elsewhere would be told before their marks arrive.
  await pass(60_000);
  client.stores.syncPhase.set(SyncPhase.Live);
  // Chats 0 to 7 are read up to 50, which also covers the mention of message 9 in chat 0. Chat 8
  // stays unread and is told once, with its newest message instead of all fifty.
  for (const chatId of chats.slice(0, 8)) read(timelineOf(chatId), 50);
  await pass(3000);
  expect(shown).toEqual(["Chat 8 | Kira: Message 50"]);
  // Id 51 lies above the read mark of 50, so ordinary news gets through again after the catching
  // up.
  say(timelineOf(chats[0] ?? ""), 51, "Good morning");
  await pass(1000);
  expect(shown).toHaveLength(2);
});

test("however much was missed, each call, mention and chat of it is told", async () => {
  const chats = Array.from({ length: 6 }, (_, index) => client.addChat({ title: `Chat ${index}` }));
  // One millisecond after the start: new enough to be told, though it arrives an hour late.
  const updatedAtMs = BigInt(Date.now() + 1);
  await pass(hourMs);
  ring({
    kind: NotificationKind.MISSED_CALL,
    chatId: uuidFromString(chats[0] ?? ""),
    msgId: 1n,
    updatedAtMs,
  });
  // Id 2 keeps the message in chat 0 apart from the missed call, which has id 1. With the same id
  // they could count as one.
  for (const chatId of chats) say(timelineOf(chatId), 2, "Hi", { createdAtMs: updatedAtMs + 1n });
  await pass(5000);
  // Six chats and one missed call make seven. The call is the earliest of them and comes first.
  expect(shown).toHaveLength(7);
  expect(shown[0]).toMatch(/^Chat 0 \| .*call/i);
});

test("what was there before says nothing, however late it is loaded", async () => {
  const chatId = client.addChat();
  // One millisecond before the start, as the clock has not moved since beforeEach. That is enough
  // to make it old.
  say(timelineOf(chatId), 5, "old", { createdAtMs: BigInt(Date.now() - 1) });
  ring({ kind: NotificationKind.BANNED, updatedAtMs: BigInt(Date.now() - 1) });
  await pass(5000);
  expect(shown).toEqual([]);
});

test("friends who begin a game are announced, not those who play already", async () => {
  const [friendId, strangerId] = [idOf(kira), randomUuid()];
  // The contact is what makes Kira a friend. The other person is known by presence alone.
  client.stores.contacts.setKey(friendId, create(ContactSchema));
  const show = (userId: string, ...names: string[]) => {
    const activities = names.map((name) => ({ type: ActivityType.PLAYING, name }));
    client.stores.presence.setKey(userId, create(PresenceSchema, { activities }));
  };
  // The first sight of a person sets what they already play, so Chess is not told.
  show(friendId, "Chess");
  // Seen first without games, so that Go counts as begun and it is the missing friendship that
  // keeps it silent.
  show(strangerId);
  show(strangerId, "Go");
  show(friendId, "Chess", "Go");
  await pass(1000);
  expect(shown).toEqual(["Kira | Started playing Go"]);
});

test("a call is announced while it rings", async () => {
  const call = { chatId: randomUuid(), callId: randomUuid(), fromUserId: idOf(kira) };
  incomingCallStore.set(call);
  await pass(1000);
  incomingCallStore.set(null);
  incomingCallStore.set({ ...call, callId: randomUuid() });
  // The second call rings for just 100 ms. When its words are composed the store no longer holds
  // its id, so one entry remains.
  await pass(100);
  incomingCallStore.set(null);
  await pass(1000);
  expect(shown).toEqual(["Kira | Incoming call"]);
});

test("the title counts all unread messages, and ends with the session", async () => {
  // The title starts with a count, to show that an old one is replaced and is removed at the end.
  document.title = "(5) Ulmera";
  const end = showUnreadTitle(client.asClient());
  const unread = (unreadCount: number) =>
    client.stores.readStates.setKey(randomUuid(), create(ReadStateSchema, { unreadCount }));
  const titles: string[] = [];
  // Each count goes to a new timeline, so the sums are 20, 99 and 100, the last shown as 99+. The
  // title must still be unchanged after 399 ms and follow at 400.
  for (const count of [20, 79, 1]) {
    unread(count);
    await pass(399);
    titles.push(document.title);
    await pass(1);
    titles.push(document.title);
  }
  end();
  expect([...titles, document.title]).toEqual([
    "(5) Ulmera",
    "(20) Ulmera",
    "(20) Ulmera",
    "(99) Ulmera",
    "(99) Ulmera",
    "(99+) Ulmera",
    "Ulmera",
  ]);
});
