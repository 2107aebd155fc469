/*
 * Runs open sync streams against a real service, without a connection, and compares what each
 * reader was sent, in order. A reader usually starts from the cursors of the user's present state,
 * so that only later events reach it; then the test writes to the logs and takes what has come.
 * Taking empties the reader, so each check sees only what came since the last one. Setting a
 * reader's credit to 0 and granting some later plays a slow client. The service is shared, while
 * the users, the chat and its timeline are new for each test.
 */
import { type Chat, ChatKind, ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import type { StreamSubscription, SyncResponse } from "@proto/ulmera/v1/events/service_pb";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { chatStream, type StreamRef, timelineStream, toStreamKey, USER_STREAM } from "@/wire/ids";
import { getIn, getOut } from "../chats/membership";
import { idText } from "../core/ids";
import { postMessage } from "../messages/post";
import { Scene } from "../messages/test-scene";
import { startTestService, type TestService, type TestUser } from "../testing";
import { TestReader } from "./test-reader";

let service: TestService;
let scene: Scene;
let anna: TestUser;
let oleg: TestUser;
let chat: Chat;
let timeline: StreamRef;
beforeAll(async () => {
  service = await startTestService();
  scene = new Scene(service);
});
afterAll(() => service.stop());
beforeEach(async () => {
  anna = await service.createUser({ name: "Anna" });
  oleg = await service.createUser({ name: "Oleg" });
  chat = scene.chat([anna, oleg]);
  timeline = timelineStream(idText(chat.timelineId));
});

const cursorsOf = async (user: TestUser): Promise<StreamSubscription[]> =>
  (await service.as(user).sync.getUserState({})).cursors;

/**
 * The cursors stand at the end of each log, so the reader begins live and with nothing to read.
 */
async function follow(user: TestUser): Promise<TestReader> {
  const reader = new TestReader(service, user);
  reader.subscribe(...(await cursorsOf(user)));
  return reader;
}

const batchesOf = (responses: readonly SyncResponse["kind"][]) =>
  responses.flatMap((response) => (response.case === "batch" ? response.value : []));

/** Writes many messages of a size at once. */
function write(count: number, text = "…"): void {
  // One transaction for all of them, so readers are served after the last message and not between
  // two.
  service.engine.transact((tx) => {
    for (let index = 0; index < count; index++) {
      postMessage(tx, timeline.id, anna.id, { text: { text } });
    }
  });
}

test("of a person's many streams the newest goes on", async () => {
  const readers = Array.from({ length: 101 }, () => new TestReader(service, anna));
  // All 101 are open before the errors are read: the 101st opening ended the first, and the other
  // 100 go on.
  expect(readers.map(({ error }) => error !== undefined)).toEqual([
    true,
    ...Array(100).fill(false),
  ]);
  for (const reader of readers) reader.close();
});

test("readers get one transaction as timeline, chat, user, and get it once", async () => {
  const reader = await follow(oleg);
  expect(reader.take()).toEqual([]);
  service.engine.transact((tx) => {
    // Written in the reverse of the order in which readers must get them, so a stream that merely
    // kept the order of writing would fail.
    tx.toUser(oleg.id, { case: "blockRemoved", value: {} });
    tx.toChat(idText(chat.id), { case: "participantUnbanned", value: {} });
    postMessage(tx, timeline.id, anna.id, { text: { text: "hi" } });
  });
  const sent = ["timeline messageSent", "chat participantUnbanned", "user blockRemoved"];
  expect(reader.take()).toEqual(sent);
  expect(batchesOf(reader.responses)).toEqual([]);
});

test("who was away gets what he missed in pieces, and then the exact count", async () => {
  const cursors = await cursorsOf(oleg);
  write(250);
  const reader = new TestReader(service, oleg);
  reader.subscribe(...cursors);
  const batches = batchesOf(reader.responses);
  // The 250 messages come as 100, 100 and 50. The single event after them is the read state, which
  // the stream writes itself once the late messages are out.
  expect(batches.map(({ events }) => events.length)).toEqual([100, 100, 50, 1]);
  const seqs = batches.slice(0, 3).flatMap(({ events }) => events.map(({ seq }) => Number(seq)));
  // Numbers without a gap or a repeat show that each batch begins right where the one before it
  // ended.
  expect(seqs).toEqual(Array.from({ length: 250 }, (_, index) => (seqs[0] ?? 0) + index));
  expect(batches[3]?.events[0]?.event?.kind.value?.kind).toMatchObject({
    case: "readStateUpdated",
    value: { readState: { unreadCount: 250 } },
  });

  // Moved to an earlier place, the same stream begins there again; the last cursor has nothing.
  reader.take();
  // These are the second and third batches, both of the timeline. The second's cursor stands after
  // 200 messages, so 50 come again; the third's stands at the end of the log.
  const [, second, last] = batches;
  reader.subscribe({ stream: toStreamKey(timeline), cursor: second?.nextCursor });
  expect(reader.take()).toEqual([
    ...Array(50).fill("timeline messageSent"),
    "user readStateUpdated",
  ]);
  reader.subscribe({ stream: toStreamKey(timeline), cursor: last?.nextCursor });
  expect(reader.take()).toEqual([]);
});

test("without credit nothing is sent and nothing waits but a place in the log", async () => {
  const reader = await follow(oleg);
  reader.credit = 100_000;
  write(10, "x".repeat(30_000));
  // A message goes out whole while there is credit: the second batch uses it up.
  expect(batchesOf(reader.responses).map(({ events }) => events.length)).toEqual([2, 2]);
  // The first two messages leave about 40,000 of the 100,000 bytes, which is still above 0, so two
  // more go out whole and take the credit to about -20,000.
  expect(reader.credit).toBeLessThan(0);
  write(1);
  reader.grant(1_000_000);
  // Nothing was taken before, so this holds the 4 messages sent at first and the 7 that waited.
  // The count follows because the reader had fallen behind.
  const late = reader.take();
  expect(late).toEqual([...Array(11).fill("timeline messageSent"), "user readStateUpdated"]);
});

test("a cursor that leads nowhere is refused for its stream alone", async () => {
  const cursors = await cursorsOf(oleg);
  const stranger = await service.createUser({ name: "Tom" });
  const of = (ref: StreamRef) =>
    cursors.find(({ stream }) => stream?.key.case === ref.kind) as StreamSubscription;
  const { cursor } = of(USER_STREAM);
  // Filling changes an array in place, so both spoiled cursors are made from copies; the original
  // is subscribed with further down.
  const ahead = Uint8Array.from(cursor).fill(255, -1);
  const otherLogs = Uint8Array.from(cursor).fill(0, 0, 4);
  // Access is checked before the cursor. A chat's stream is closed to anyone but members, and an
  // id that names no timeline gets the same answer as a timeline that may not be read.
  const cases: [TestUser, StreamSubscription | StreamRef, string[]][] = [
    [oleg, { ...of(USER_STREAM), cursor: Uint8Array.of(1) }, ["user cursorInvalid"]],
    [oleg, { ...of(USER_STREAM), cursor: ahead }, ["user cursorInvalid"]],
    [oleg, { ...of(USER_STREAM), cursor: otherLogs }, ["user cursorInvalid"]],
    [stranger, chatStream(idText(chat.id)), ["chat accessDenied"]],
    [stranger, timeline, ["timeline accessDenied"]],
    [stranger, timelineStream(anna.id), ["timeline accessDenied"]],
  ];
  for (const [user, subscription, answer] of cases) {
    const reader = new TestReader(service, user);
    reader.subscribe(subscription);
    expect(reader.take()).toEqual(answer);
  }
  // The log now starts after the place where the cursor stands, so what lies between can't be
  // delivered any more.
  service.trimLog(timeline);
  const reader = new TestReader(service, oleg);
  reader.subscribe(...cursors);
  expect(reader.take()).toEqual(["timeline cursorExpired"]);
  write(1);
  // The refused timeline brings no message, but the user's stream was left alone and still tells
  // the new count.
  expect(reader.take()).toEqual(["user readStateUpdated"]);
});

test("an event for some is a gap for the others", async () => {
  const [owner, member] = [await follow(anna), await follow(oleg)];
  service.engine.transact((tx) => {
    const needs = ChatPermission.MANAGE_INVITES;
    tx.toChat(idText(chat.id), { case: "inviteUpserted", value: {} }, { needs });
    tx.toTimeline(timeline.id, { case: "pollVoteCast", value: {} }, { onlyFor: oleg.id });
  });
  // A message for both shows that each reader's place moved past the event withheld from him and
  // didn't get stuck there.
  write(1);
  expect(owner.take()).toEqual(["chat inviteUpserted", "timeline messageSent"]);
  expect(member.take()).toEqual(["timeline pollVoteCast", "timeline messageSent"]);
});

test("a deleted topic isn't created again for who reads its forum from an earlier place", async () => {
  const forum = scene.chat([anna, oleg], { kind: ChatKind.FORUM });
  // Taken before either topic exists, so reading from here passes the creation of both.
  const { cursor } = await service.as(oleg).sync.getChatState({ chatId: forum.id });
  const { chat: chats } = service.as(anna);
  const { topic } = await chats.createTopic({ forumId: forum.id, title: "Gone" });
  await chats.createTopic({ forumId: forum.id, title: "Stays" });
  await chats.deleteChat({ chatId: topic?.id });
  const reader = new TestReader(service, oleg);
  reader.subscribe(cursor as StreamSubscription);
  const created = batchesOf(reader.responses).flatMap(({ events }) => events);
  expect(created.map(({ event }) => event?.kind.value?.kind.value)).toMatchObject([
    { topic: { title: "Stays" } },
  ]);
});

test("who leaves a chat hears why, and then that its streams are closed to him", async () => {
  const reader = await follow(oleg);
  service.engine.transact((tx) => getOut(tx, chat, oleg.id));
  // Two timelines are closed with the chat: its own and that of its call. The denials wait until
  // the user's stream is sent, so the reason comes first.
  const denied = ["chat accessDenied", "timeline accessDenied", "timeline accessDenied"];
  expect(reader.take()).toEqual(["user membershipRevoked", ...denied]);
  write(1);
  expect(reader.take()).toEqual([]);
});

test("members hear that their chat was deleted, however late", async () => {
  const [now, late] = [await follow(oleg), await follow(oleg)];
  late.credit = 0;
  write(1);
  now.take();
  await service.as(anna).chat.deleteChat({ chatId: chat.id });
  late.grant(10_000);
  const denied = ["chat accessDenied", "timeline accessDenied", "timeline accessDenied"];
  // The message that waited for the late reader is missing: his timelines were dropped at the
  // deletion. The chat's stream is kept for its last event.
  const heard = ["chat deleted", "user membershipRevoked", ...denied];
  expect([now.take(), late.take()]).toEqual([heard, heard]);
});

test("who is back before he was told of his leaving isn't shut out again", async () => {
  const reader = await follow(oleg);
  reader.credit = 0;
  service.engine.transact((tx) => getOut(tx, chat, oleg.id));
  service.engine.transact((tx) => getIn(tx, chat, oleg.id));
  reader.grant(10_000);
  // No denial follows, since membership is looked up again just before the denials would be sent.
  const heard = ["membershipRevoked", "membershipGranted", "readStateUpdated"];
  expect(reader.take()).toEqual(heard.map((kind) => `user ${kind}`));
});

test("a member who stops listening gets the exact count of what he may have missed", async () => {
  const reader = await follow(oleg);
  write(1);
  reader.take();
  // Messages on their way may go uncounted by the client, so unsubscribing from a timeline has the
  // count written anew, even if all of them arrived.
  reader.ask({ case: "unsubscribe", value: { streams: [toStreamKey(timeline)] } });
  expect(reader.take()).toEqual(["user readStateUpdated"]);
  service.engine.transact((tx) => getOut(tx, chat, oleg.id));
  reader.take();
  // Oleg is no member any more, so there is no count to write for him.
  reader.ask({ case: "unsubscribe", value: { streams: [toStreamKey(timeline)] } });
  expect(reader.take()).toEqual([]);
});

test("a guest of a public chat follows its messages as long as he may read them", async () => {
  const stranger = await service.createUser({ name: "Tom" });
  const setHandle = (handle: string) =>
    service.engine.transact((tx) => tx.tables.chats.put({ ...chat, handle }));
  setHandle("launch");
  const reader = new TestReader(service, stranger);
  // The handle opens the timeline to a guest, but not the chat's own stream.
  reader.subscribe(chatStream(idText(chat.id)), timeline);
  expect(reader.take()).toEqual(["chat accessDenied"]);
  write(1);
  expect(reader.take()).toEqual(["timeline messageSent"]);

  const { timeline: messages, chat: chats } = service.as(anna);
  const chatId = chat.id;
  // Three ways in which a guest's lost access comes to light: a new message, something that stands
  // in no log, and the end of the chat.
  const next = [
    () => write(1),
    () => messages.setTyping({ timelineId: chat.timelineId }),
    () => chats.deleteChat({ chatId }),
  ];
  for (const happen of next) {
    setHandle("launch");
    reader.subscribe(timeline);
    // Without a cursor the timeline is read from its start, so the old messages are cleared away
    // before the access changes.
    reader.take();
    setHandle("");
    await happen();
    expect(reader.take()).toEqual(["timeline accessDenied"]);
  }
});

test("typing is told to those who follow the timeline, but not to the typist", async () => {
  const [typist, other] = [await follow(anna), await follow(oleg)];
  await service.as(anna).timeline.setTyping({ timelineId: chat.timelineId });
  expect([typist.take(), other.take()]).toEqual([[], ["ephemeral typing"]]);
  other.credit = 0;
  await service.as(anna).timeline.setTyping({ timelineId: chat.timelineId });
  // Typing isn't kept for later: who had no credit at that moment never hears of it.
  other.grant(1000);
  expect(other.take()).toEqual([]);
});

test("a session that ends is told so, and then its streams end", async () => {
  const reader = await follow(oleg);
  // The same person in another session, which must outlive the one that is revoked.
  const elsewhere = await follow({ ...oleg, sessionId: "another" });
  service.identity.revokeSession(oleg.sessionId);
  expect(reader.take()).toEqual(["user sessionRevoked"]);
  expect(reader.error).toMatchObject({ code: 16, domain: { detail: { case: "auth" } } });
  expect(elsewhere.error).toBeUndefined();
});
