/*
 * Tests forwarding through the service's own methods: whom a copy names, what becomes of albums,
 * polls and notices, and what is refused. All tests share one service and three people, but each
 * makes its own chats, so message ids begin at 1 in each of them. What a test changes about a
 * person stays: after the first one, Anna lets nobody link her in forwards. Where a state is
 * needed directly, a test writes it through engine.transact.
 */
import { create } from "@bufbuild/protobuf";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { MessageForwardSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { PrivacyAudience } from "@proto/ulmera/v1/domain/user_pb";
import { afterAll, beforeAll, expect, test } from "vitest";
import { randomUuid } from "@/wire/ids";
import { idOf, idText } from "../core/ids";
import type { TestService, TestUser } from "../testing";
import { postAction } from "./post";
import { type Scene, startScene, to } from "./test-scene";

let service: TestService;
let scene: Scene;
let anna: TestUser;
let oleg: TestUser;
let emily: TestUser;

beforeAll(async () => {
  ({ service, scene, anna, oleg } = await startScene());
  emily = await service.createUser({ name: "Emily", handle: "emily_r" });
});
afterAll(() => service.stop());

test("copies name the first author, or only his name when he shuts himself", async () => {
  const [channel, group, other] = [
    scene.chat([anna, oleg], { kind: ChatKind.CHANNEL }),
    scene.chat([oleg, emily]),
    scene.chat([emily]),
  ];
  // Returns the first copy. The default id fits a target that was empty before, where the first
  // copy is message 1.
  const forward = async (
    user: TestUser,
    from: typeof channel,
    target: typeof channel,
    msgId = 1n,
  ) => {
    const request = { ...to(target.timelineId), fromTimelineId: from.timelineId, msgIds: [msgId] };
    return (await service.as(user).timeline.forwardMessages(request)).messages[0];
  };
  // The post travels from the channel to the group by Oleg, and from there to the last chat by
  // Emily.
  const post = await scene.say(anna, channel.timelineId, "News");
  const copy = await forward(oleg, channel, group, post);
  expect(idText(copy?.senderUserId)).toBe(oleg.id);
  expect(idText(copy?.forward?.fromUserId)).toBe(anna.id);
  expect(copy?.forward).toMatchObject({ fromTimelineId: channel.timelineId, fromMsgId: post });
  expect(copy?.randomId).toBeUndefined();
  // A copy of a copy keeps the whole header, so it still points to the channel's post and not to
  // the group it was taken from.
  expect((await forward(emily, group, other))?.forward).toEqual(copy?.forward);

  // The setting changes after the first copies are made. The header is worked out anew for each
  // forward, so the group's copy still names Anna while the next copy of it must not.
  service.engine.transact(({ tables }) => {
    const settings = tables.settings.get(anna.id);
    if (settings) {
      tables.settings.put({ ...settings, privacyForwards: PrivacyAudience.NOBODY }, anna.id);
    }
  });
  const hidden = await forward(emily, group, other);
  // Compared with a complete header, to show that no id of the author or the post is left beside
  // the name.
  expect(hidden?.forward).toEqual(create(MessageForwardSchema, { hiddenName: "Anna" }));
  // No message 9 exists in the channel. It is passed over without a refusal, and the answer holds
  // one counter.
  const view = async (user: TestUser) => {
    const request = { timelineId: channel.timelineId, msgIds: [post, 9n] };
    return (await service.as(user).timeline.addMessageViews(request)).counters;
  };
  // Who looks again, maybe on another device, is still one reader.
  for (const [user, viewsCount] of [
    [anna, 1],
    [oleg, 2],
    [anna, 2],
  ] as const) {
    // The forwards count stays at 1, because Emily took her copies from the group: they count for
    // the message there and not for the post.
    expect(await view(user)).toMatchObject([{ msgId: post, viewsCount, forwardsCount: 1 }]);
  }
});

test("albums stay together, in order, and a repeated request makes no second copy", async () => {
  const [from, target] = [scene.chat([anna]), scene.chat([anna])];
  // Messages 1 and 2 form one album, and message 3 belongs to none.
  const groupedId = idOf(randomUuid());
  for (const fileName of ["a", "b"]) {
    const files = [scene.file({ image: {}, fileName })];
    await service.as(anna).timeline.sendMessage({ ...to(from.timelineId), files, groupedId });
  }
  await scene.say(anna, from.timelineId, "c");
  // Out of order and with 2 named twice: the copies must still come as 1, 2, 3.
  const request = {
    ...to(target.timelineId),
    fromTimelineId: from.timelineId,
    msgIds: [3n, 2n, 1n, 2n],
  };
  const { messages } = await service.as(anna).timeline.forwardMessages(request);
  expect(messages.map(({ msgId }) => msgId)).toEqual([1n, 2n, 3n]);
  expect(messages[2]?.text?.text).toBe("c");
  const albums = messages.map((message) => idText(message.groupedId));
  expect(albums[0]).toBe(albums[1]);
  // The album gets a new id where it arrives, shared by its two copies.
  expect(albums).not.toContain(idText(groupedId));
  expect(albums[2]).toBe("");
  // The very same request again. Three events in the target, and not six, show that nothing was
  // sent a second time.
  const again = await service.as(anna).timeline.forwardMessages(request);
  expect(again.messages).toEqual(messages);
  expect(scene.timelineEvents(target.timelineId)).toHaveLength(3);
});

test("polls and lists begin anew where they come to, and notices stay behind", async () => {
  const [from, target] = [scene.chat([anna]), scene.chat([anna])];
  const { timeline } = service.as(anna);
  const send = (content: object) => timeline.sendMessage({ ...to(from.timelineId), ...content });
  const options = [{ text: "Lake" }, { text: "Hill" }];
  await send({ poll: { question: { text: "Where to?" }, options, publicVoters: true } });
  await send({ todo: { title: { text: "Bags" }, items: [{ text: "Tea" }] } });
  const { timelineId } = from;
  // A vote and a tick are set first, or the empty counts expected below would prove nothing.
  await timeline.votePoll({ timelineId, msgId: 1n, optionIds: [2] });
  await timeline.setTodoCompletion({ timelineId, msgId: 2n, itemId: 1, completed: true });
  // Pinning leaves a notice in the chat as message 3. Forwarded along with the others it is left
  // out without a refusal, hence two copies for three ids.
  await timeline.setPin({ timelineId, msgId: 1n, pinned: true });

  const request = { ...to(target.timelineId), fromTimelineId: timelineId, msgIds: [1n, 2n, 3n] };
  expect((await timeline.forwardMessages(request)).messages).toHaveLength(2);
  const { polls, todos } = await timeline.getHistory({
    timelineId: target.timelineId,
    direction: 1,
  });
  expect(polls).toMatchObject([{ question: { text: "Where to?" }, publicVoters: true }]);
  expect(polls[0]?.options.map(({ text, votersCount }) => [text?.text, votersCount])).toEqual([
    ["Lake", 0],
    ["Hill", 0],
  ]);
  expect(todos).toMatchObject([{ items: [{ title: { text: "Tea" }, completions: [] }] }]);
});

test("what may not leave its chat stays there", async () => {
  const [from, target] = [scene.chat([anna, oleg]), scene.chat([oleg])];
  // Makes a notice the first message, so the words that Anna says next are message 2.
  service.engine.transact((tx) => {
    postAction(tx, from, anna.id, { case: "titleChanged", value: {} });
  });
  await scene.say(anna, from.timelineId, "for us only");
  const forward = (user: TestUser, msgId: bigint) =>
    service.as(user).timeline.forwardMessages({
      ...to(target.timelineId),
      fromTimelineId: from.timelineId,
      msgIds: [msgId],
    });
  // With nothing but a notice chosen, no message is left to forward, and that is refused.
  await expect(forward(oleg, 1n)).rejects.toMatchObject({ kind: "notForwardable" });
  await expect(forward(oleg, 7n)).rejects.toMatchObject({ kind: "messageNotFound" });
  // Anna is in the source but not in the target; Emily is in neither. Both get the same refusal.
  await expect(forward(anna, 2n)).rejects.toMatchObject({ kind: "notParticipant" });
  await expect(forward(emily, 2n)).rejects.toMatchObject({ kind: "notParticipant" });
  service.engine.transact(({ tables }) => {
    const timeline = tables.timelines.get(idText(from.timelineId));
    if (timeline) tables.timelines.put({ ...timeline, forbidForwardsOut: true }, idText(from.id));
  });
  // Oleg belongs to both chats and message 2 is an ordinary one, so the flag alone stops him.
  await expect(forward(oleg, 2n)).rejects.toMatchObject({ kind: "forwardsProtected" });
  // None of the refused requests may leave a trace in the target.
  expect(scene.timelineEvents(target.timelineId)).toEqual([]);
});
