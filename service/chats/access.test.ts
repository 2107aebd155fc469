/*
 * Checks who may do what in a chat by making the same calls as different people and comparing the
 * sets of outcomes. The calls are built first as functions, grouped into reading, writing and
 * belonging, and nothing is sent until the outcomes are collected. Both tests share one service
 * with Anna and Oleg, and the last one leaves Oleg blocked by Anna, so a test added after it
 * starts from there.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { HistoryDirection } from "@proto/ulmera/v1/rpc/timeline_pb";
import { afterAll, beforeAll, expect, test } from "vitest";
import { idOf, idText } from "../core/ids";
import { to } from "../messages/test-scene";
import { startTestService, type TestService, type TestUser } from "../testing";
import { makeCommunity, outcomeOf } from "./test-tools";

let service: TestService;
let anna: TestUser;
let oleg: TestUser;

beforeAll(async () => {
  service = await startTestService();
  anna = await service.createUser({ name: "Anna", handle: "anna" });
  oleg = await service.createUser({ name: "Oleg", handle: "oleg" });
});
afterAll(() => service.stop());

/** What somebody may try in a chat whose first message is a poll, by the names of the methods. */
const attempts = (user: TestUser, { id: chatId, timelineId }: Chat, msgId: bigint) => {
  const { chat, sync, timeline } = service.as(user);
  const place = { timelineId, msgId };
  return {
    reading: [
      () => sync.getTimelineState({ timelineId }),
      () => timeline.getHistory({ timelineId, direction: HistoryDirection.BEFORE }),
      () => timeline.listPinned({ timelineId }),
      () => timeline.listThreads({ timelineId }),
      () => timeline.searchMessages({ timelineId }),
      () => timeline.addMessageViews({ timelineId, msgIds: [msgId] }),
    ],
    writing: [
      () => timeline.sendMessage({ ...to(timelineId), text: { text: "hi" } }),
      () => timeline.setReactions({ ...place, emojis: ["👍"] }),
      () => timeline.votePoll({ ...place, optionIds: [1] }),
      () => timeline.setTyping({ timelineId }),
      () => timeline.setPin({ ...place, pinned: true }),
    ],
    belonging: [
      () => sync.getChatState({ chatId }),
      () => chat.listParticipants({ chatId }),
      () => timeline.markRead(place),
      () => timeline.listPollVoters({ ...place, optionId: 1 }),
      () =>
        timeline.forwardMessages({
          ...to(timelineId),
          fromTimelineId: timelineId,
          msgIds: [msgId],
        }),
    ],
  };
};

/** The different outcomes of some attempts. */
async function outcomesOf(calls: readonly (() => Promise<unknown>)[]): Promise<string[]> {
  // Equal outcomes fall together, so a result with one entry means that all the attempts ended
  // alike. The calls run one after another, so each meets the state that the former ones left.
  const outcomes = new Set<string>();
  for (const call of calls) outcomes.add(await outcomeOf(call()));
  return [...outcomes];
}

const poll = {
  poll: { question: { text: "When?" }, options: [{ text: "Now" }, { text: "Later" }] },
};

test("a chat with a handle is read by everybody who isn't banned; all else is for members", async () => {
  const [visitor, banned] = [
    await service.createUser({ name: "Visitor" }),
    await service.createUser({ name: "Banned" }),
  ];
  // With the handle the visitor's reads end in "done"; with the empty one they end in
  // "chat/notParticipant", because mayRead takes only a handle other than "" as public. The other
  // expectations hold in both rounds.
  for (const handle of ["open_house", ""]) {
    const chat = await makeCommunity(service, anna, [oleg], { handle });
    const { message } = await service
      .as(anna)
      .timeline.sendMessage({ ...to(chat.timelineId), ...poll });
    await service.as(anna).chat.banParticipant({ chatId: chat.id, userId: idOf(banned.id) });
    const of = (user: TestUser) => attempts(user, chat, message?.msgId ?? 0n);
    const outside = "chat/notParticipant";
    expect(await outcomesOf(of(visitor).reading)).toEqual([handle ? "done" : outside]);
    expect(await outcomesOf([...of(visitor).writing, ...of(visitor).belonging])).toEqual([outside]);
    const all = Object.values(of(banned)).flat();
    // The banned user never was a member, yet hears of the ban and not of the missing membership:
    // outsider looks at bans first. Even the public chat can't be read.
    expect(await outcomesOf(all)).toEqual(["chat/banned"]);

    // What is written in a call is never public.
    const call = service.engine.tables.calls.get(idText(chat.callId));
    // Asked with the timeline of the call, mayRead leaves the handle out of account. Oleg gets in
    // as a member of the chat, without having joined the call.
    const read = (user: TestUser) =>
      outcomeOf(service.as(user).sync.getTimelineState({ timelineId: call?.timelineId }));
    expect([await read(oleg), await read(visitor)]).toEqual(["done", outside]);
  }
});

test("who is blocked reaches the other one by nothing, but may take back what he wrote", async () => {
  const { timeline } = service.as(oleg);
  const target = { to: { case: "userId" as const, value: idOf(anna.id) ?? {} } };
  const { createdChat, message } = await timeline.sendMessage({ target, ...poll });
  if (!createdChat || !message) throw new Error("no chat was opened");
  const { timelineId, msgId } = message;
  // This only builds the calls. They are sent after the block, where each of them has to be
  // refused.
  const { writing } = attempts(oleg, createdChat, msgId);
  // The text to edit and the reaction to take back must exist before the block, which refuses
  // sending and reacting.
  const edited = await timeline.sendMessage({ ...to(timelineId), text: { text: "hello" } });
  const mine = { timelineId, msgId: edited.message?.msgId };
  await timeline.setReactions({ timelineId, msgId, emojis: ["👋"] });
  await service.as(anna).user.blockUser({ userId: idOf(oleg.id) });
  const edit = () => timeline.editMessage({ ...mine, text: { text: "listen!" } });
  expect(await outcomesOf([...writing, edit])).toEqual(["user/blocked"]);
  // Without emojis the call takes the reaction away, while the same method with one is among those
  // refused above. It runs before the deletion, as both are about the same message.
  const takingBack = [
    () => timeline.setReactions({ timelineId, msgId }),
    () => timeline.deleteMessage({ timelineId, msgIds: [msgId] }),
    () => timeline.markRead({ timelineId, msgId }),
  ];
  expect(await outcomesOf(takingBack)).toEqual(["done"]);
});
