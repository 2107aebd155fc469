/*
 * Follows scheduled messages from their request to what becomes of them: sent, kept waiting,
 * turned into a draft or called off. The tests move the service's clock instead of waiting, then
 * read the history as Anna, or drafts and waiting messages from the user's state. Because they
 * shift the clock and restart the service, each one starts with a service of its own.
 */
import { ContentKind } from "@proto/ulmera/v1/domain/timeline_pb";
import { afterEach, beforeEach, expect, test } from "vitest";
import { hourMs } from "@/lib/durations";
import { getOut } from "../chats/membership";
import { idText } from "../core/ids";
import type { TestService, TestUser } from "../testing";
import { type Scene, startScene, to } from "./test-scene";

let service: TestService;
let scene: Scene;
let anna: TestUser;
let oleg: TestUser;

beforeEach(async () => {
  ({ service, scene, anna, oleg } = await startScene());
});
afterEach(() => service.stop());

/**
 * The text names the delay, so a list of texts also shows what was sent and in which order.
 * Sending the returned object twice repeats the request, as it keeps its random id.
 */
function laterIn(timelineId: ReturnType<typeof scene.chat>["timelineId"], hours: number) {
  const { randomId } = to(timelineId);
  const sendAtMs = BigInt(service.clock.now() + hours * hourMs);
  return { timelineId, randomId, sendAtMs, text: { text: `in ${hours} h` } };
}

/**
 * A message without text, such as a deleted one, shows up as undefined instead of being left out.
 */
const textsIn = async (timelineId: ReturnType<typeof scene.chat>["timelineId"]) => {
  const { messages } = await service.as(anna).timeline.getHistory({ timelineId, direction: 1 });
  return messages.map(({ text }) => text?.text);
};

test("a message goes out at its time, over a restart, and once", async () => {
  const { timelineId } = scene.chat([anna, oleg]);
  const { timeline } = service.as(anna);
  const request = laterIn(timelineId, 2);
  const { scheduled } = await timeline.scheduleMessage(request);
  // The same random id again: the answer is the message that already waits, not a second one.
  expect((await timeline.scheduleMessage(request)).scheduled).toEqual(scheduled);
  // Scheduled second but due first, so the order of sending has to come from the times.
  await timeline.scheduleMessage(laterIn(timelineId, 1));
  service.clock.advance(hourMs);
  expect(await textsIn(timelineId)).toEqual(["in 1 h"]);

  await service.restart();
  // One hour had passed before the restart, so the remaining message falls due within these two.
  service.clock.advance(2 * hourMs);
  expect(await textsIn(timelineId)).toEqual(["in 1 h", "in 2 h"]);
  // Its random id stays taken after the sending: the repeat schedules nothing, and the history
  // would otherwise get a third message.
  const repeated = await service.as(anna).timeline.scheduleMessage(request);
  expect(repeated.scheduled).toBeUndefined();
  const sent = scene.timelineEvents(timelineId).at(-1);
  expect(sent).toMatchObject({ value: { message: { randomId: request.randomId } } });
  const kinds = scene.userEvents(anna).map(({ case: kind }) => kind);
  // Two messages were scheduled and two went out. The repeated requests, before and after the
  // sending, left no event.
  expect(kinds.slice(-4)).toEqual([
    "scheduledUpserted",
    "scheduledUpserted",
    "scheduledRemoved",
    "scheduledRemoved",
  ]);
});

test("a time in the past is due at once", async () => {
  const { timelineId } = scene.chat([anna, oleg]);
  await service.as(anna).timeline.scheduleMessage(laterIn(timelineId, -1));
  // The clock stands still here, so nothing marks the moment of sending; the test asks until the
  // message is there.
  await expect.poll(() => textsIn(timelineId)).toEqual(["in -1 h"]);
});

test("who is no longer in the chat sends nothing, and the next message still goes out", async () => {
  // Both messages of Oleg fall due in the same hour. The first can't go out because he has left
  // that chat, and must not hold up the second.
  const [left, kept] = [scene.chat([anna, oleg]), scene.chat([anna, oleg])];
  await service.as(oleg).timeline.scheduleMessage(laterIn(left.timelineId, 1));
  const question = await scene.say(anna, kept.timelineId, "?");
  // An answer to a message that is deleted before its time, which is no reason to keep it back.
  const answer = { ...laterIn(kept.timelineId, 1), replyToMsgId: question };
  await service.as(oleg).timeline.scheduleMessage(answer);
  service.engine.transact((tx) => getOut(tx, left, oleg.id));
  await service
    .as(anna)
    .timeline.deleteMessage({ timelineId: kept.timelineId, msgIds: [question] });
  service.clock.advance(hourMs);
  expect(await textsIn(left.timelineId)).toEqual([]);
  // The deleted question keeps its place without a text, and the answer follows it.
  expect(await textsIn(kept.timelineId)).toEqual([undefined, "in 1 h"]);
  // It waits for a return.
  const { myScheduled } = await service.as(oleg).sync.getUserState({});
  expect(myScheduled.map(({ text }) => text?.text)).toEqual(["in 1 h"]);
});

test("words that are refused at their time are a draft, behind what stands there", async () => {
  const { id: chatId, timelineId } = scene.chat([anna, oleg]);
  const { timeline, sync } = service.as(oleg);
  // Each call replaces the whole list of forbidden kinds, so calling it with none allows
  // everything again.
  const forbid = (...forbidden: ContentKind[]) =>
    service.as(anna).chat.updateChat({ chatId, contentPolicy: { forbidden } });
  const files = [scene.file({ image: { width: 1, height: 1 } })];
  const bold = { offset: 0, length: 2, kind: { case: "bold", value: {} } } as const;
  const words = laterIn(timelineId, 2);
  await timeline.scheduleMessage({ ...laterIn(timelineId, 1), files });
  await timeline.scheduleMessage({ ...words, text: { ...words.text, entities: [bold] } });
  await timeline.scheduleMessage(laterIn(timelineId, 3));
  await timeline.setDraft({ draft: { timelineId, text: { text: "Hello" } } });
  // Comes after the scheduling, so that the messages are accepted first and refused at their time.
  await forbid(ContentKind.TEXT, ContentKind.PHOTO);
  // Advances hour by hour, so that the three messages fall due one after the other.
  for (let hour = 0; hour < 3; hour++) service.clock.advance(hourMs);

  const { myDrafts, myScheduled } = await sync.getUserState({});
  // Refused words join the draft in the order of their times, each on a new line. "Hello" and the
  // line break take 6 characters, so the bold part moves from offset 0 to 6.
  expect(myDrafts).toMatchObject([
    { text: { text: "Hello\nin 2 h\nin 3 h", entities: [{ ...bold, offset: 6 }] } },
  ]);
  // No draft holds pictures. Nor do they post themselves once they are allowed again.
  expect(myScheduled).toMatchObject([{ text: { text: "in 1 h" }, fileIds: [files[0]?.fileId] }]);
  await forbid();
  // Neither the lifted ban nor the restart revives the picture: another hour later the history is
  // still empty.
  await service.restart();
  service.clock.advance(hourMs);
  expect(await textsIn(timelineId)).toEqual([]);
});

test("words for a thread that is gone are a draft of its chat", async () => {
  const { timelineId } = scene.chat([anna, oleg]);
  const { timeline, sync } = service.as(oleg);
  const threadRootMsgId = await scene.say(anna, timelineId, "?");
  await timeline.scheduleMessage({ ...laterIn(timelineId, 1), threadRootMsgId });
  // Deletes the message that the thread hangs on while the answer to it still waits.
  await service.as(anna).timeline.deleteMessage({ timelineId, msgIds: [threadRootMsgId] });
  service.clock.advance(hourMs);
  const { myDrafts, myScheduled } = await sync.getUserState({});
  // The words have moved: they are in a draft, and nothing waits any more.
  expect([myDrafts.map(({ text }) => text?.text), myScheduled]).toEqual([["in 1 h"], []]);
});

test("a message that is called off frees its random id, once and for its author", async () => {
  const { timelineId } = scene.chat([anna, oleg]);
  const { timeline } = service.as(anna);
  const request = laterIn(timelineId, 1);
  const { scheduled } = await timeline.scheduleMessage(request);
  const scheduledId = scheduled?.id;
  const byOther = service.as(oleg).timeline.cancelScheduled({ scheduledId });
  // To anybody but its author, the scheduled message doesn't seem to exist.
  await expect(byOther).rejects.toMatchObject({ scope: "notFound" });
  await timeline.cancelScheduled({ scheduledId });
  await expect(timeline.cancelScheduled({ scheduledId })).rejects.toMatchObject({ code: 5 });
  // Uses the freed random id for an ordinary message. A row left over from the scheduling would
  // list no messages, which madeBefore refuses.
  const { message } = await timeline.sendMessage({
    ...to(timelineId),
    randomId: request.randomId,
    text: request.text,
  });
  expect(idText(message?.randomId)).toBe(idText(request.randomId));
  // Passes the time first planned, to show that the message called off doesn't follow the one sent
  // by hand.
  service.clock.advance(hourMs);
  expect(await textsIn(timelineId)).toEqual(["in 1 h"]);
});
