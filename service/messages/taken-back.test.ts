/*
 * Checks that the event logs forget: words, files and names that were deleted, edited or lost with
 * their account must not reach a reader who starts from the beginning. A replay before the removal
 * shows that the words were there, and the same replay afterwards must come out without them. The
 * tests share one service and its two users, so what one test leaves behind is still there for the
 * next.
 */
import type { SyncResponse } from "@proto/ulmera/v1/events/service_pb";
import { afterAll, beforeAll, expect, test } from "vitest";
import { timelineStream, USER_STREAM } from "@/wire/ids";
import { idOf, idText } from "../core/ids";
import { TestReader } from "../sync/test-reader";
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

/** Everything that a person gets who reads these streams from their start. */
function replay(reader: TestUser, ...streams: Parameters<TestReader["subscribe"]>) {
  // A new reader is made for each call, so the result shows the log as it stands now and not what
  // an earlier reader was once sent.
  const late = new TestReader(service, reader);
  late.subscribe(...streams);
  late.close();
  return late.responses;
}

/**
 * JSON.stringify throws on a bigint, and ids are bigints, so they are turned into strings. The
 * whole answer becomes one text, in which a word is found whatever field it hides in.
 */
const textOf = (responses: readonly SyncResponse["kind"][]) =>
  JSON.stringify(responses, (_, value) => (typeof value === "bigint" ? String(value) : value));

/**
 * Responses other than batches carry no events for this purpose and are left out, as are events
 * without a kind.
 */
const timelineEvents = (responses: readonly SyncResponse["kind"][]) =>
  responses.flatMap((response) =>
    response.case === "batch"
      ? response.value.events.flatMap(({ event }) => event?.kind.value?.kind ?? [])
      : [],
  );

test("whoever reads the events later finds nothing of what was deleted or written over", async () => {
  // The visitor is never made a member of the chat and reads its timeline from outside, after
  // everything has happened.
  const visitor = await service.createUser({ name: "Visitor", handle: "visitor" });
  const { timelineId } = scene.chat([anna, oleg], { handle: "open_house" });
  const { timeline } = service.as(anna);
  service.webPage("https://secret.example/", { title: "secret page" });
  const file = scene.file({ fileName: "secret.pdf" });
  const { fileId, accessToken } = file;
  const url = () =>
    service.as(oleg).media.getDownloadURL({ fileId, accessToken, kind: "original" });
  const entities = [{ length: 5, kind: { case: "mention" as const, value: {} } }];
  // One message for each place where words can hide: text, file name, link card, poll and to-do
  // list. In the new chat they get the ids 1 to 5, in this order.
  const sent = [
    { text: { text: "@oleg secret words", entities } },
    { files: [file] },
    { text: { text: "https://secret.example/" } },
    { poll: { question: { text: "secret?" }, options: [{ text: "Yes" }, { text: "No" }] } },
    { todo: { title: { text: "secret" }, items: [{ text: "secret step" }] } },
  ];
  const msgIds: bigint[] = [];
  for (const content of sent) {
    const { message } = await timeline.sendMessage({ ...to(timelineId), ...content });
    msgIds.push(message?.msgId ?? 0n);
  }
  const slip = { text: "@oleg a secret slip", entities };
  const { message } = await timeline.sendMessage({ ...to(timelineId), text: slip });
  const { msgId = 0n } = message ?? {};
  // The quote repeats words of message 1, so deleting that message must clear them out of Oleg's
  // answer too.
  const answer = { replyToMsgId: msgIds[0], replyQuote: { text: "secret words" } };
  const answered = await service
    .as(oleg)
    .timeline.sendMessage({ ...to(timelineId), ...answer, text: { text: "Really?" } });
  // The slice takes messages 2 and 3, the file and the link. The slip is 6 and the answer 7, so
  // the copies become 8 and 9.
  const forward = { ...to(timelineId), fromTimelineId: timelineId, msgIds: msgIds.slice(1, 3) };
  const copies = (await timeline.forwardMessages(forward)).messages;
  await service.as(oleg).timeline.setReactions({ timelineId, msgId, emojis: ["👀"] });
  await timeline.votePoll({ timelineId, msgId: msgIds[3], optionIds: [1] });
  // The cards come some time after the sending. The link was sent once and forwarded once, and
  // both updates must be in the log before it is searched.
  await expect
    .poll(() => scene.timelineEvents(timelineId).filter((event) => event.case === "webPageUpdated"))
    .toHaveLength(2);
  const streams = [timelineStream(idText(timelineId)), USER_STREAM];
  // Without this check the searches further down would also pass on an empty replay.
  expect(textOf(replay(oleg, ...streams)).match(/secret/g)?.length).toBeGreaterThan(10);

  // Two edits in a row, so that the text in between has to vanish as well as the first one.
  await timeline.editMessage({ timelineId, msgId, text: { text: "a slip" } });
  await timeline.editMessage({ timelineId, msgId, text: { text: "better words" } });
  await timeline.deleteMessage({ timelineId, msgIds });
  // The copies are messages of their own and keep the file and the card.
  expect(textOf(replay(oleg, ...streams)).match(/secret page/g)).toHaveLength(2);
  // The original of the file message is deleted by now, but its copy still holds the file, so the
  // download must work. Once the copies are gone too, it must fail.
  await url();
  await timeline.deleteMessage({ timelineId, msgIds: copies.map((copy) => copy.msgId) });
  expect(textOf(replay(oleg, ...streams))).not.toContain("secret");
  await expect(url()).rejects.toMatchObject({ scope: "notFound" });

  const told = timelineEvents(replay(visitor, timelineStream(idText(timelineId))));
  const messages = told.flatMap((event) =>
    event.case === "messageSent" ? (event.value.message ?? []) : [],
  );
  // The events of deleted messages stay in their places without their content, so a late reader
  // still meets all nine ids without a gap.
  expect(messages.map((message) => message.msgId)).toEqual([1n, 2n, 3n, 4n, 5n, 6n, 7n, 8n, 9n]);
  // Message 6 shows just its last text although it was edited twice, and 7 is Oleg's answer. The
  // deleted ones contribute no text.
  expect(messages.flatMap(({ text }) => text?.text ?? [])).toEqual(["better words", "Really?"]);
  expect(answered.message?.reply?.toMsgId).toBe(msgIds[0]);
  // Five originals and two copies make seven.
  expect(told.filter((event) => event.case === "messageDeleted")).toHaveLength(7);
  expect(told.filter((event) => event.case === "reactionsUpdated")).toHaveLength(1);
});

test("a deleted chat leaves its words in nobody's log", async () => {
  const target = { to: { case: "userId" as const, value: idOf(oleg.id) ?? {} } };
  const entities = [{ length: 5, kind: { case: "mention" as const, value: {} } }];
  const text = { text: "@oleg hidden words", entities };
  // createdChat is set only when the message opens the chat, so no earlier test may have let Anna
  // and Oleg write to each other directly.
  const { createdChat } = await service.as(anna).timeline.sendMessage({ target, text });
  expect(textOf(replay(oleg, USER_STREAM))).toContain("hidden words");
  await service.as(anna).chat.deleteChat({ chatId: createdChat?.id });
  expect(textOf(replay(oleg, USER_STREAM))).not.toContain("hidden words");
  // This counts over all logs in the table, while a replay shows just what one reader gets.
  const left = service.engine.database.one(
    "SELECT COUNT(*) AS n FROM events WHERE instr(body, ?) > 0",
    Buffer.from("hidden words"),
  );
  expect(left).toEqual({ n: 0 });
});

test("whoever got out learns no new words, and nobody the name of an account that is gone", async () => {
  const gone = await service.createUser({ name: "Secret Name", handle: "secret_name" });
  const { id: chatId, timelineId } = scene.chat([anna, oleg, gone], { handle: "glass_house" });
  const entities = [{ length: 5, kind: { case: "mention" as const, value: {} } }];
  const text = { text: "@oleg hello", entities };
  const { message } = await service.as(gone).timeline.sendMessage({ ...to(timelineId), text });
  const picture = scene.file({ fileName: "secret.png" });
  await service.as(gone).user.updateProfile({ avatarFile: picture });
  // Oleg is banned before the edit. The message named him while he was a member, but the new words
  // must not reach his own log.
  await service.as(anna).chat.banParticipant({ chatId, userId: idOf(oleg.id) });
  const edited = { timelineId, msgId: message?.msgId, text: { text: "@oleg between us" } };
  await service.as(gone).timeline.editMessage(edited);
  expect(textOf(replay(oleg, USER_STREAM))).not.toContain("between us");

  const streams = [timelineStream(idText(timelineId)), USER_STREAM];
  expect(textOf(replay(anna, ...streams)).match(/Secret/g)?.length).toBeGreaterThan(1);
  // The time is set to 1, long past, directly in the table. The deletion doesn't happen within
  // this statement, which is why the flag is polled below.
  service.engine.database.run("UPDATE accounts SET deleteAtMs = 1 WHERE id = ?", gone.id);
  service.engine.transact(() => {});
  await expect.poll(() => service.engine.tables.users.get(gone.id)?.deleted).toBe(true);
  // The search ignores case here so that it covers the name, the handle and the file name of the
  // picture alike.
  expect(textOf(replay(anna, ...streams))).not.toMatch(/secret/i);
  const { fileId, accessToken } = picture;
  const request = { fileId, accessToken, kind: "original" };
  const download = service.as(anna).media.getDownloadURL(request);
  await expect(download).rejects.toMatchObject({ scope: "notFound" });
});
