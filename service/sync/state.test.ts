/*
 * Checks the three calls that give a client its starting state: a user's, a chat's and a
 * timeline's. One service runs for all tests, but Anna and Oleg are created anew for each, so
 * chats left by an earlier test don't show up in their states. Each test sets up chats and
 * messages, asks as one user or several, and compares what each may see.
 */
import { ChatKind, JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { fromStreamKey, streamKeyString } from "@/wire/ids";
import { idOf, idText } from "../core/ids";
import { Scene } from "../messages/test-scene";
import { startTestService, type TestService, type TestUser } from "../testing";

let service: TestService;
let scene: Scene;
let anna: TestUser;
let oleg: TestUser;
beforeAll(async () => {
  service = await startTestService();
  scene = new Scene(service);
});
afterAll(() => service.stop());
beforeEach(async () => {
  anna = await service.createUser({ name: "Anna" });
  oleg = await service.createUser({ name: "Oleg" });
});

/**
 * Sorted, so that lists compare equal whatever order the service returns them in.
 */
const ids = (records: readonly { id?: Parameters<typeof idText>[0] }[]) =>
  records.map(({ id }) => idText(id)).sort();

test("a user's state holds his chats with everything around them, and nothing of others", async () => {
  const forum = scene.chat([anna, oleg], { kind: ChatKind.FORUM });
  const { topic } = await service.as(anna).chat.createTopic({ forumId: forum.id, title: "News" });
  const group = scene.chat([oleg, anna]);
  scene.chat([oleg]);
  await scene.say(oleg, group.timelineId, "stays");
  // The newer of the two messages gets deleted, so the group's last message has to fall back to
  // the older one.
  const gone = await scene.say(oleg, group.timelineId, "goes");
  await service.as(oleg).timeline.deleteMessage({ timelineId: group.timelineId, msgIds: [gone] });

  const state = await service.as(anna).sync.getUserState({});
  const { bundle, timelines, lastMessages, myReadStates, calls, cursors } = state;
  const chats = bundle?.chats ?? [];
  // The test doesn't make this chat itself, so it is taken from the answer and then counted among
  // the expected ones.
  const saved = chats.filter(({ kind }) => kind === ChatKind.SAVED);
  expect(saved.length).toBe(1);
  expect(ids(chats)).toEqual(ids([...saved, forum, group, ...(topic ? [topic] : [])]));
  expect(calls.map(({ id }) => idText(id)).sort()).toEqual(
    [group, topic].map((chat) => idText(chat?.callId)).sort(),
  );
  // Calls have timelines of their own, so timelines and read states must cover chats and calls
  // alike.
  const own = [...chats, ...calls].map(({ timelineId }) => idText(timelineId)).sort();
  expect(ids(timelines)).toEqual(own);
  expect(myReadStates.map(({ timelineId }) => idText(timelineId)).sort()).toEqual(own);
  expect(lastMessages.map(({ text }) => text?.text).filter(Boolean)).toEqual(["stays"]);
  expect(bundle?.users.map(({ displayName }) => displayName).sort()).toEqual(["Anna", "Oleg"]);
  const followed = cursors
    .flatMap(({ stream }) => fromStreamKey(stream) ?? [])
    .map(streamKeyString);
  // The person's own stream carries no id. A stream listed twice would make the lists differ.
  expect(followed.sort()).toEqual(
    ["user:", ...ids(chats).map((id) => `chat:${id}`), ...own.map((id) => `timeline:${id}`)].sort(),
  );
});

test("a chat's state is for members, and its requests for those who manage them", async () => {
  const chat = scene.chat([anna, oleg], { handle: "hikes", joinPolicy: JoinPolicy.REQUEST });
  const tom = await service.createUser({ name: "Tom" });
  await service.as(tom).invite.requestJoin({ chatId: chat.id });
  const ask = (user: TestUser) => service.as(user).sync.getChatState({ chatId: chat.id });
  expect((await ask(anna)).invites.length).toBe(1);
  const { me, participantsCount, invites, call } = await ask(oleg);
  expect([idText(me?.userId), participantsCount, invites.length]).toEqual([oleg.id, 2, 0]);
  expect(call?.id).toEqual(chat.callId);
  // Having asked to join gives Tom no access, and the count of 2 above leaves him out as well.
  await expect(ask(tom)).rejects.toMatchObject({ scope: "chat", kind: "notParticipant" });
});

test("a timeline's state is for readers and tells how far the others have read", async () => {
  const chat = scene.chat([anna, oleg], { handle: "rivers" });
  const tom = await service.createUser({ name: "Tom" });
  for (const text of ["one", "two", "three"]) await scene.say(anna, chat.timelineId, text);
  await service.as(oleg).timeline.markRead({ timelineId: chat.timelineId, msgId: 2n });
  const ask = (user: TestUser) =>
    service.as(user).sync.getTimelineState({ timelineId: chat.timelineId });
  // The messages are numbered 1 to 3 and Oleg has read up to 2, so that is what Anna is told.
  expect(await ask(anna)).toMatchObject({ othersReadMaxId: 2n, lastMessage: { msgId: 3n } });
  expect((await ask(tom)).lastMessage?.text?.text).toBe("three");
  const secret = scene.chat([anna]);
  await expect(
    service.as(tom).sync.getTimelineState({ timelineId: secret.timelineId }),
  ).rejects.toMatchObject({ scope: "chat", kind: "notParticipant" });
  // A user's id names no timeline, which is refused differently from a timeline that is closed to
  // the caller.
  await expect(
    service.as(tom).sync.getTimelineState({ timelineId: idOf(tom.id) }),
  ).rejects.toMatchObject({ scope: "notFound" });
});
