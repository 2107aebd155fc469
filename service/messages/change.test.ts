import { type Chat, ChatKind, ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { ContentKind } from "@proto/ulmera/v1/domain/timeline_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { afterAll, beforeAll, expect, test } from "vitest";
import { idOf, idText } from "../core/ids";
import type { TestService, TestUser } from "../testing";
import { type Scene, startScene, to } from "./test-scene";

let service: TestService;
let scene: Scene;
let anna: TestUser;
let oleg: TestUser;

beforeAll(async () => {
  ({ service, scene, anna, oleg } = await startScene());
});
afterAll(() => service.stop());

test("only the author edits, and only what has words of its own", async () => {
  const { timelineId } = scene.chat([anna, oleg]);
  const edit = (user: TestUser, msgId: bigint, text: string) =>
    service.as(user).timeline.editMessage({ timelineId, msgId, text: { text } });
  const plain = await scene.say(oleg, timelineId, "helo");
  const photo = await service.as(oleg).timeline.sendMessage({
    ...to(timelineId),
    text: { text: "caption" },
    files: [scene.file({ image: {} })],
  });
  const poll = await service.as(oleg).timeline.sendMessage({
    ...to(timelineId),
    poll: { question: { text: "When?" }, options: [{ text: "Now" }, { text: "Later" }] },
  });

  const { message } = await edit(oleg, plain, "see example: https://example.org");
  expect(message).toMatchObject({ contentKind: ContentKind.LINK, editedAtMs: expect.any(BigInt) });
  const uncaptioned = await edit(oleg, photo.message?.msgId ?? 0n, "");
  expect(uncaptioned.message?.contentKind).toBe(ContentKind.PHOTO);

  const refusal = (scope: string, kind: string | null) => ({ scope, kind });
  await expect(edit(anna, plain, "mine")).rejects.toMatchObject(refusal("timeline", "notAuthor"));
  await expect(edit(oleg, plain, " ")).rejects.toMatchObject(refusal("validation", null));
  const onPoll = edit(oleg, poll.message?.msgId ?? 0n, "Who?");
  await expect(onPoll).rejects.toMatchObject(refusal("validation", null));
  await service.as(oleg).timeline.deleteMessage({ timelineId, msgIds: [plain] });
  const gone = edit(oleg, plain, "again");
  await expect(gone).rejects.toMatchObject(refusal("timeline", "messageDeleted"));
});

test("deleting takes all or nothing, leaves the place, and corrects what others count", async () => {
  const chat = scene.chat([anna, oleg]);
  const { timelineId } = chat;
  const mine = await scene.say(oleg, timelineId, "secret plan");
  const others = await scene.say(anna, timelineId, "answer");
  const last = await scene.say(oleg, timelineId, "more");
  const remove = (user: TestUser, msgIds: bigint[]) =>
    service.as(user).timeline.deleteMessage({ timelineId, msgIds });
  await expect(remove(oleg, [mine, others])).rejects.toMatchObject({ kind: "permissionDenied" });
  await expect(remove(oleg, [mine, 99n])).rejects.toMatchObject({ kind: "messageNotFound" });
  expect(scene.timelineEvents(timelineId)).toHaveLength(3);

  const read = scene.userEvents(anna).length;
  await remove(oleg, [mine]);
  await remove(oleg, [mine]);
  const { messages } = await service.as(anna).timeline.getHistory({ timelineId, direction: 1 });
  expect(messages.map(({ msgId, isDeleted }) => [msgId, isDeleted])).toEqual([
    [mine, true],
    [others, false],
    [last, false],
  ]);
  expect(JSON.stringify(messages[0]?.text ?? null)).toBe("null");
  expect(scene.timelineEvents(timelineId)).toHaveLength(4);
  expect(scene.userEvents(anna).slice(read)).toMatchObject([
    { case: "readStateUpdated", value: { readState: { unreadCount: 1 } } },
  ]);
});

test("the message before a deleted last one is told again, for lists of chats to show it", async () => {
  const { timelineId } = scene.chat([anna, oleg]);
  const ids: bigint[] = [];
  for (const text of ["a", "b", "c", "d"]) ids.push(await scene.say(oleg, timelineId, text));
  const [a, b, c, d] = ids;
  const toldBy = async (...msgIds: (bigint | undefined)[]) => {
    const before = scene.timelineEvents(timelineId).length;
    const request = { timelineId, msgIds: msgIds.map((msgId) => msgId ?? 0n) };
    await service.as(oleg).timeline.deleteMessage(request);
    return scene.timelineEvents(timelineId).slice(before);
  };
  const deleted = (msgId?: bigint) => ({ case: "messageDeleted", value: { msgId } });
  expect(await toldBy(b)).toMatchObject([deleted(b)]);
  expect(await toldBy(d, c)).toMatchObject([
    deleted(d),
    deleted(c),
    { case: "messageEdited", value: { message: { msgId: a, text: { text: "a" } } } },
  ]);
});

test("a deleted message takes its words out of the bells", async () => {
  const { timelineId } = scene.chat([anna, oleg]);
  const text = { text: "@oleg psst", entities: [{ length: 5, kind: mention }] };
  const { message } = await service.as(anna).timeline.sendMessage({ ...to(timelineId), text });
  const bell = async () =>
    (await service.as(oleg).notification.listNotifications({})).notifications;
  const [ring] = await bell();
  expect(ring?.snippet).toBe("@oleg psst");
  await service.as(anna).timeline.deleteMessage({ timelineId, msgIds: [message?.msgId ?? 0n] });
  expect(await bell()).toEqual([]);
  expect(scene.userEvents(oleg)).toContainEqual(
    expect.objectContaining({
      case: "notificationsRemoved",
      value: expect.objectContaining({ ids: [ring?.id] }),
    }),
  );
});

test("a reaction replaces the former one, and those of several people share a line", async () => {
  const emily = await service.createUser({ name: "Emily", handle: "emily_r" });
  const { timelineId } = scene.chat([anna, oleg, emily]);
  const msgId = await scene.say(anna, timelineId, "Done!");
  const react = (user: TestUser, ...emojis: string[]) =>
    service.as(user).timeline.setReactions({ timelineId, msgId, emojis });
  await react(oleg, "👍");
  await react(oleg, "👍");
  await react(oleg, "👍", "🎉");
  await react(emily, "🔥");
  await react(anna, "🔥");
  const rings = (await service.as(anna).notification.listNotifications({})).notifications;
  expect(rings).toMatchObject([{ count: 2, emoji: "🔥", snippet: "Done!" }]);
  expect(rings[0]?.actorUserIds.map(idText)).toEqual([emily.id, oleg.id]);

  await service.as(anna).notification.markNotificationsRead({ all: true });
  await react(emily);
  await react(emily, "❤️");
  const { notifications } = await service.as(anna).notification.listNotifications({});
  expect(notifications).toMatchObject([{ count: 1, emoji: "❤️" }, { count: 2 }]);
  const { reactions } = await service.as(anna).timeline.getHistory({ timelineId, direction: 1 });
  expect(reactions.map(({ emojis }) => emojis.join(""))).toEqual(["🔥", "👍🎉", "❤️"]);
  await react(oleg, "👩🏽‍🚀", "🏴󠁧󠁢󠁷󠁬󠁳󠁿", "3️⃣", "🇫🇮");
  for (const words of ["", "ok", "7", "👍👍", "👍!"]) {
    await expect(react(oleg, words)).rejects.toMatchObject({ scope: "validation" });
  }
});

test("a pinned message says so, stays findable, and leaves the list with its deletion", async () => {
  const { timelineId } = scene.chat([anna, oleg]);
  const [first, second] = [
    await scene.say(anna, timelineId, "rules"),
    await scene.say(anna, timelineId, "dates"),
  ];
  const pin = (user: TestUser, msgId: bigint, pinned = true) =>
    service.as(user).timeline.setPin({ timelineId, msgId, pinned });
  await expect(pin(oleg, first)).rejects.toMatchObject({ kind: "permissionDenied" });
  await pin(anna, first);
  await pin(anna, second);
  await pin(anna, second);
  const pinned = async () =>
    (await service.as(oleg).timeline.listPinned({ timelineId })).messages.map(({ msgId }) => msgId);
  expect(await pinned()).toEqual([second, first]);
  const actions = scene
    .timelineEvents(timelineId)
    .slice(2)
    .map(({ case: kind }) => kind);
  expect(actions).toEqual(["pinChanged", "messageSent", "pinChanged", "messageSent"]);
  await pin(anna, first, false);
  await service.as(anna).timeline.deleteMessage({ timelineId, msgIds: [second] });
  expect(await pinned()).toEqual([]);
});

const mention = { case: "mention" as const, value: {} };

test("who may no longer write here changes nothing that he wrote, nor seems to type", async () => {
  const channel = scene.chat([anna, oleg], { kind: ChatKind.CHANNEL });
  const forum = scene.chat([anna, oleg], { kind: ChatKind.FORUM });
  const created = await service.as(anna).chat.createTopic({ forumId: forum.id, title: "Plans" });
  const topic = created.topic as Chat;
  const role = { chatId: channel.id, name: "Writer", permissions: [ChatPermission.POST_MESSAGES] };
  const writers = (await service.as(anna).chat.upsertRole(role)).role;
  const assign = (roleIds: Uuid[]) =>
    service.as(anna).chat.assignRoles({ chatId: channel.id, userId: idOf(oleg.id), roleIds });
  await assign([writers?.id as Uuid]);

  const posted = async ({ timelineId }: Chat) => {
    const msgId = await scene.say(oleg, timelineId, "as it was");
    const todo = { title: { text: "Mine" }, items: [{ text: "one" }] };
    const list = await service.as(oleg).timeline.sendMessage({ ...to(timelineId), todo });
    return { timelineId, msgId, listId: list.message?.msgId ?? 0n };
  };
  const posts = [await posted(channel), await posted(topic)] as const;
  const tryAll = async ({ timelineId, msgId, listId }: Awaited<ReturnType<typeof posted>>) => {
    const { timeline } = service.as(oleg);
    const tries = [
      timeline.editMessage({ timelineId, msgId, text: { text: "Send money to evil.example" } }),
      timeline.appendTodoItems({ timelineId, msgId: listId, items: [{ text: "evil.example" }] }),
      timeline.setTyping({ timelineId }),
    ];
    const told = await Promise.allSettled(tries);
    return new Set(told.map((one) => (one.status === "fulfilled" ? "done" : one.reason.kind)));
  };
  for (const post of posts) expect(await tryAll(post)).toEqual(new Set(["done"]));
  await assign([]);
  await service.as(anna).chat.updateChat({ chatId: topic.id, isClosed: true });
  expect(await tryAll(posts[0])).toEqual(new Set(["permissionDenied"]));
  expect(await tryAll(posts[1])).toEqual(new Set(["topicClosed"]));
  // Oleg may still take his own words back.
  const { timelineId, msgId } = posts[0];
  await service.as(oleg).timeline.deleteMessage({ timelineId, msgIds: [msgId] });
});
