/*
 * Plays polls and to-do lists through the service as two users, Anna as the author and Oleg as the
 * other member. One service runs for all tests, so each takes its own chat from the scene, where
 * the first message has the id 1n. Polls go through newPoll, whose vote helper boils an answer
 * down to its counts. Refusals, events and voter lists are then checked against the same message.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { idText } from "../core/ids";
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

/**
 * Matched by its scope alone, so these checks don't tell one validation error from another.
 */
const refused = { scope: "validation" };

async function newPoll(settings: { multipleChoice?: boolean; publicVoters?: boolean }) {
  const { timelineId } = scene.chat([anna, oleg]);
  const options = ["Mon", "Tue", "Wed"].map((text) => ({ text }));
  const poll = { question: { text: "When?" }, options, ...settings };
  await service.as(anna).timeline.sendMessage({ ...to(timelineId), poll });
  // Sends the whole choice of a user, not a change to it; no ids at all take the vote back. The
  // result is the number of people, then the votes of each option in order.
  const vote = async (user: TestUser, ...optionIds: number[]) => {
    const answer = await service.as(user).timeline.votePoll({ timelineId, msgId: 1n, optionIds });
    const counts = answer.poll?.options.map(({ votersCount }) => votersCount);
    return [answer.poll?.votersTotal, ...(counts ?? [])];
  };
  return { timelineId, vote };
}

test("votes count people, and a new choice replaces the old one", async () => {
  const { timelineId, vote } = await newPoll({ multipleChoice: true, publicVoters: true });
  // One person with two options: 1 in total, and 1 each for the first two.
  expect(await vote(oleg, 1, 2)).toEqual([1, 1, 1, 0]);
  expect(await vote(anna, 2)).toEqual([2, 1, 2, 0]);
  // Oleg goes from 1 and 2 to 2 and 3. Option 2 keeps his vote, so it stays at 2, while the total
  // still counts two people.
  expect(await vote(oleg, 2, 3)).toEqual([2, 0, 2, 1]);
  // Option 2 appears in no event because nothing changed there. The retraction comes before the
  // new vote, and the poll with its new counts closes the call.
  expect(scene.timelineEvents(timelineId).slice(-3)).toMatchObject([
    { case: "pollVoteRetracted", value: { optionId: 1 } },
    { case: "pollVoteCast", value: { vote: { optionId: 3 } } },
    { case: "pollUpdated", value: { poll: { votersTotal: 2 } } },
  ]);
  const request = { timelineId, msgId: 1n, optionId: 2 };
  const { votes } = await service.as(anna).timeline.listPollVoters(request);
  // Compared as sets, since voters are listed by user id and not in the order of their votes.
  expect(new Set(votes.map(({ userId }) => idText(userId)))).toEqual(new Set([anna.id, oleg.id]));
  expect(await vote(oleg)).toEqual([1, 0, 1, 0]);
  await expect(vote(oleg, 4)).rejects.toMatchObject(refused);
});

test("an anonymous poll tells a vote to the voter alone", async () => {
  const { timelineId, vote } = await newPoll({});
  await vote(oleg, 1);
  // Past the events of the sent poll, the vote is addressed to Oleg, and the poll with its new
  // counts to nobody in particular.
  const events = service.engine.log.read(`timeline:${idText(timelineId)}`, 2, 10);
  expect(events.map(({ onlyFor }) => onlyFor)).toEqual([oleg.id, undefined]);
  const request = { timelineId, msgId: 1n, optionId: 1 };
  // Being the author doesn't help: an anonymous poll lists its voters for nobody.
  await expect(service.as(anna).timeline.listPollVoters(request)).rejects.toMatchObject(refused);
  await expect(vote(oleg, 1, 2)).rejects.toMatchObject(refused);
});

test("only its author closes a poll, and then nobody votes", async () => {
  const { timelineId, vote } = await newPoll({});
  const close = (user: TestUser) => service.as(user).timeline.closePoll({ timelineId, msgId: 1n });
  await expect(close(oleg)).rejects.toMatchObject({ scope: "timeline", kind: "notAuthor" });
  expect((await close(anna)).poll?.isClosed).toBe(true);
  await expect(vote(oleg, 1)).rejects.toMatchObject(refused);
});

test("others work on a to-do list as far as its author lets them", async () => {
  const { timelineId } = scene.chat([anna, oleg]);
  const lists = [
    { othersCanComplete: true, othersCanAppend: false },
    { othersCanComplete: false, othersCanAppend: true },
  ];
  // Sent one after the other, so that the first list is message 1n and the second 2n.
  for (const settings of lists) {
    const todo = { title: { text: "Pack" }, items: [{ text: "Tent" }], ...settings };
    await service.as(anna).timeline.sendMessage({ ...to(timelineId), todo });
  }
  const tick = async (user: TestUser, msgId: bigint, completed = true) => {
    const request = { timelineId, msgId, itemId: 1, completed };
    const { todo } = await service.as(user).timeline.setTodoCompletion(request);
    return todo?.items[0]?.completions.map(({ userId }) => idText(userId));
  };
  const append = async (user: TestUser, msgId: bigint, count = 1) => {
    const items = Array.from({ length: count }, () => ({ text: "Stove" }));
    const { todo } = await service.as(user).timeline.appendTodoItems({ timelineId, msgId, items });
    return todo?.items.map(({ itemId }) => itemId);
  };
  const notAuthor = { scope: "timeline", kind: "notAuthor" };
  expect(await tick(oleg, 1n)).toEqual([oleg.id]);
  expect(await tick(anna, 1n)).toEqual([oleg.id, anna.id]);
  // Unticking takes away one's own completion; Anna's stays on the same item.
  expect(await tick(oleg, 1n, false)).toEqual([anna.id]);
  await expect(append(oleg, 1n)).rejects.toMatchObject(notAuthor);
  await expect(tick(oleg, 2n)).rejects.toMatchObject(notAuthor);
  expect(await append(oleg, 2n)).toEqual([1, 2]);
  // 2 items and 28 more make 30, which still fits. The next one is refused even to the author.
  expect(await append(anna, 2n, 28)).toHaveLength(30);
  await expect(append(anna, 2n)).rejects.toMatchObject(refused);
});
