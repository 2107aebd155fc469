/*
 * Tests what is read from timelines: pages of history and what comes with them, public chats,
 * search, and read marks. One service with Anna and Oleg serves all tests, and each test makes its
 * own chats, so the expected ids can be written out from 1 on. The service's clock is moved
 * forward in the last test, so one added after it would start more than seven days later.
 */
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { ContentKind } from "@proto/ulmera/v1/domain/timeline_pb";
import { HistoryDirection } from "@proto/ulmera/v1/rpc/timeline_pb";
import { afterAll, beforeAll, expect, test } from "vitest";
import { dayMs } from "@/lib/durations";
import { idText } from "../core/ids";
import type { TestService, TestUser } from "../testing";
import { postMessage } from "./post";
import { type Scene, startScene, to } from "./test-scene";

let service: TestService;
let scene: Scene;
let anna: TestUser;
let oleg: TestUser;

beforeAll(async () => {
  ({ service, scene, anna, oleg } = await startScene());
});
afterAll(() => service.stop());

const { BEFORE, AFTER, AROUND } = HistoryDirection;

test("a page is a run of ids without holes", async () => {
  const { timelineId } = scene.chat([anna]);
  // Every third message answers in the thread of the first, and 10 is deleted.
  service.engine.transact((tx) => {
    // The chat is new, so the counter equals the id each message gets. The thread of message 1
    // holds 3, 6, 9 and so on up to 249.
    for (let msgId = 1; msgId <= 250; msgId++) {
      const threadRootMsgId = msgId > 1 && msgId % 3 === 0 ? 1n : undefined;
      postMessage(tx, idText(timelineId), anna.id, { text: { text: "." }, threadRootMsgId });
    }
  });
  // Message 10 leaves a tombstone, which keeps its place on a page: the ranges below that pass
  // over 10 still include it.
  await service.as(anna).timeline.deleteMessage({ timelineId, msgIds: [10n] });
  // Both ends belong to the range: from 243 to 249 in steps of 3 gives 243, 246, 249.
  const range = (from: number, to: number, step = 1) =>
    Array.from({ length: (to - from) / step + 1 }, (_, index) => from + index * step);
  // An anchor of 0 starts at the newest message. A limit of 0 gives 50 messages, and 1000 is cut
  // to 100. Around 100, a page of ten has four before the anchor and five after it; near either
  // end it shifts and stays full, so around 2 it runs from 1 to 10. With a root given, just the
  // answers in that thread count.
  const cases: [HistoryDirection, anchor: bigint, limit: number, number[], root?: bigint][] = [
    [BEFORE, 0n, 0, range(201, 250)],
    [BEFORE, 4n, 10, range(1, 3)],
    [BEFORE, 250n, 1000, range(150, 249)],
    [AFTER, 8n, 4, range(9, 12)],
    [AFTER, 250n, 4, []],
    [AROUND, 100n, 10, range(96, 105)],
    [AROUND, 2n, 10, range(1, 10)],
    [AROUND, 249n, 10, range(241, 250)],
    [BEFORE, 0n, 3, range(243, 249, 3), 1n],
    [AROUND, 30n, 4, range(27, 36, 3), 1n],
  ];
  for (const [direction, anchorMsgId, limit, ids, threadRootMsgId] of cases) {
    const request = { timelineId, direction, anchorMsgId, limit, threadRootMsgId };
    const { messages } = await service.as(anna).timeline.getHistory(request);
    expect(messages.map(({ msgId }) => Number(msgId))).toEqual(ids);
  }
});

test("a page brings what belongs to its messages, and of votes only my own", async () => {
  const { timelineId } = scene.chat([anna, oleg]);
  const { timeline } = service.as(anna);
  const poll = { question: { text: "When?" }, options: [{ text: "Now" }, { text: "Later" }] };
  await timeline.sendMessage({ ...to(timelineId), poll });
  // The list is sent as an answer to the poll, which gives message 1 a thread with one reply.
  await timeline.sendMessage({
    ...to(timelineId),
    todo: { title: { text: "Pack" }, items: [{ text: "Tent" }] },
    threadRootMsgId: 1n,
  });
  for (const [user, optionId] of [
    [anna, 1],
    [oleg, 2],
  ] as const) {
    await service.as(user).timeline.votePoll({ timelineId, msgId: 1n, optionIds: [optionId] });
  }
  await timeline.setReactions({ timelineId, msgId: 2n, emojis: ["👍"] });
  const page = await timeline.getHistory({ timelineId, direction: BEFORE });
  // Lists must match in length here. Oleg's vote is in the total but not among myPollVotes, and he
  // is missing from the users, for he wrote none of the messages.
  expect(page).toMatchObject({
    polls: [{ votersTotal: 2 }],
    myPollVotes: [{ optionId: 1 }],
    todos: [{ msgId: 2n }],
    reactions: [{ msgId: 2n }],
    threadMetas: [{ rootMsgId: 1n, replyCount: 1 }],
    bundle: { chats: [], users: [{ displayName: "Anna" }] },
  });
  // This page holds message 1 alone, so the list and the reaction of message 2 must not come with
  // it.
  const other = await timeline.getHistory({ timelineId, direction: BEFORE, anchorMsgId: 2n });
  expect(other).toMatchObject({ todos: [], reactions: [], polls: [{ msgId: 1n }] });
});

test("whoever may look at a public chat reads it, but does nothing there", async () => {
  const emily = await service.createUser({ name: "Emily", handle: "emily_r" });
  const channel = scene.chat([anna], { kind: ChatKind.CHANNEL, handle: "notes" });
  const { timelineId } = channel;
  await scene.say(anna, timelineId, "Post");
  const { timeline } = service.as(emily);
  const { messages } = await timeline.getHistory({ timelineId, direction: BEFORE });
  expect(messages).toHaveLength(1);
  const request = { timelineId, msgId: 1n };
  // Reading worked above without membership; each of these calls would leave something behind and
  // is refused for the lack of it.
  for (const refused of [
    timeline.markRead(request),
    timeline.setReactions({ ...request, emojis: ["👍"] }),
    timeline.setTyping({ timelineId }),
    timeline.setDraft({ draft: { timelineId } }),
  ]) {
    await expect(refused).rejects.toMatchObject({ scope: "chat", kind: "notParticipant" });
  }
});

test("a search finds words in texts, titles and file names, in my chats alone", async () => {
  const mika = await service.createUser({ name: "Mika", handle: "mika" });
  const mine = scene.chat([mika, oleg]);
  // Mika isn't in this chat, though it holds the same word: a search over all chats must not bring
  // it up.
  const foreign = scene.chat([oleg]);
  const { timeline } = service.as(mika);
  const question = { text: "ПИРОГ или торт?" };
  const options = [{ text: "a" }, { text: "b" }];
  const file = scene.file({ fileName: "Пирог.pdf" });
  const photo = scene.file({ image: {} });
  const link = { text: "photo of https://pie.example" };
  await scene.say(mika, mine.timelineId, "Яблочный пирог с мёдом");
  await timeline.sendMessage({ ...to(mine.timelineId), poll: { question, options } });
  await timeline.sendMessage({ ...to(mine.timelineId), files: [file] });
  // A photo with a link in its text, so that both filters have to find message 4.
  await timeline.sendMessage({ ...to(mine.timelineId), files: [photo], text: link });
  await scene.say(mika, mine.timelineId, "100% tea_time");
  await scene.say(oleg, foreign.timelineId, "пирог");
  // Pinning adds a notice to the chat, yet the search without words or filters below expects
  // messages 1 to 5 alone.
  await timeline.setPin({ timelineId: mine.timelineId, msgId: 1n, pinned: true });

  const { LINK, PHOTO, POLL } = ContentKind;
  // Case makes no difference, nor does the order of words, and "мед" finds "мёдом". A piece from
  // the middle of a word is enough, as "a_t" in "tea_time". The signs % and _ stand for
  // themselves: taken as wildcards, "%" would find all five.
  const cases: [query: string, filters: ContentKind[], ids: bigint[]][] = [
    ["пирог", [], [3n, 2n, 1n]],
    [" Пирог ", [POLL], [2n]],
    ["мед яблочный", [], [1n]],
    ["a_t", [], [5n]],
    ["%", [], [5n]],
    ["", [LINK], [4n]],
    ["", [PHOTO, POLL], [4n, 2n]],
    ["", [], [5n, 4n, 3n, 2n, 1n]],
  ];
  // Without a timeline the search covers all of Mika's chats. There is just one, so both rounds
  // must give the same answers.
  for (const timelineId of [mine.timelineId, undefined]) {
    for (const [query, filters, ids] of cases) {
      const found = await timeline.searchMessages({ timelineId, query, filters });
      expect(found.messages.map(({ msgId }) => msgId)).toEqual(ids);
    }
    // Three messages match "пирог": the first page takes 3 and 2, along with the poll of 2, and
    // the second takes 1. An empty cursor then says that nothing follows.
    const first = await timeline.searchMessages({ timelineId, query: "пирог", page: { limit: 2 } });
    expect(first.polls).toMatchObject([{ msgId: 2n }]);
    const page = { cursor: first.page?.nextCursor, limit: 2 };
    const second = await timeline.searchMessages({ timelineId, query: "пирог", page });
    expect(second.messages.map(({ msgId }) => msgId)).toEqual([1n]);
    expect(second.page?.nextCursor).toHaveLength(0);
  }
  // Naming a foreign chat outright is refused, not answered with an empty page.
  const inForeign = timeline.searchMessages({ timelineId: foreign.timelineId, query: "пирог" });
  await expect(inForeign).rejects.toMatchObject({ kind: "notParticipant" });
});

test("marks move forward and no further than the last message", async () => {
  const { timelineId } = scene.chat([anna, oleg]);
  for (const text of ["one", "two", "three"]) await scene.say(anna, timelineId, text);
  const read = async (msgId: bigint) =>
    (await service.as(oleg).timeline.markRead({ timelineId, msgId })).readState;
  expect(await read(2n)).toMatchObject({ lastReadMsgId: 2n, unreadCount: 1 });
  // Reading an older message again leaves the mark at 2.
  expect(await read(1n)).toMatchObject({ lastReadMsgId: 2n, unreadCount: 1 });
  const readers = async (msgId: bigint) => {
    const answer = await service.as(anna).timeline.listMessageReaders({ timelineId, msgId });
    return answer.userIds.map(idText);
  };
  // Anna wrote the message and isn't listed among its readers.
  expect(await readers(2n)).toEqual([oleg.id]);
  expect(await readers(3n)).toEqual([]);
  // An id beyond the end moves the mark to message 3, the last there is.
  expect(await read(999n)).toMatchObject({ lastReadMsgId: 3n, unreadCount: 0 });
  // The first three events are the messages themselves. Three calls of markRead leave two events,
  // for the step back to 1 moved nothing and told nobody.
  const moves = scene.timelineEvents(timelineId).slice(3);
  expect(moves).toMatchObject([{ value: { lastReadMsgId: 2n } }, { value: { lastReadMsgId: 3n } }]);

  const unavailable = { scope: "timeline", kind: "readersUnavailable" };
  // Oleg asks about a message that Anna wrote, and is refused, though she got an answer above.
  const asked = service.as(oleg).timeline.listMessageReaders({ timelineId, msgId: 1n });
  await expect(asked).rejects.toMatchObject(unavailable);
  // Seven days and a millisecond later the list is closed to Anna, too, with the same refusal.
  service.clock.advance(7 * dayMs + 1);
  await expect(readers(1n)).rejects.toMatchObject(unavailable);
});
