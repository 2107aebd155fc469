/*
 * Checks when a message counts as seen, how far the read mark goes and how post views are batched.
 * The first two are pure functions run from tables. The third runs on fake timers with a mocked
 * `addViews`, so time passes only when the test moves it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { clientAtom, type UlmeraClient } from "@/client/current-client";
import { reportPostViews } from "./post-views";
import { readMark } from "./read-mark";
import { isSeen } from "./seen";

test.each([
  ["half of a message", 0.5, 50, false],
  ["most of a message", 0.56, 56, true],
  ["a part of a high post that fills the list", 0.2, 600, true],
  ["a part of a high post at the edge", 0.2, 400, false],
])("%s is seen: %s", (_, intersectionRatio, height, expected) => {
  // In a list 800 high, a high post needs 0.55 × 800 = 440 in view: 600 is enough, 400 isn't.
  const sight = { intersectionRatio, intersectionRect: { height }, rootBounds: { height: 800 } };
  expect(isSeen(sight)).toBe(expected);
});

test.each([
  ["what was seen", { seenId: 7n, tailId: null, reportedId: 0n, lastReadMsgId: 5n }, 7n],
  ["nothing new", { seenId: 5n, tailId: null, reportedId: 0n, lastReadMsgId: 5n }, null],
  [
    "the end of the chat, whose last messages aren't shown",
    { seenId: 5n, tailId: 9n, reportedId: 0n, lastReadMsgId: 5n },
    9n,
  ],
])("the read mark: %s", (_, facts, expected) => {
  expect(readMark(facts)).toBe(expected);
});

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  clientAtom.set(null);
});

test("a post is reported once in five minutes, a hundred at a time", async () => {
  const addViews = vi.fn(async (_timelineId: string, msgIds: readonly bigint[]) => msgIds.length);
  clientAtom.set({
    timeline: { addViews },
    stores: { blocks: { listen: () => () => {} } },
  } as unknown as UlmeraClient);
  const ids = Array.from({ length: 130 }, (_, index) => BigInt(index + 1));
  // Empties the mock's calls too, so a later look counts only new requests.
  const counts = () => addViews.mock.calls.splice(0).map(([, msgIds]) => msgIds.length);
  reportPostViews("a", ids);
  reportPostViews("a", ids.slice(0, 3));
  reportPostViews("b", [0n, 1n]);
  await vi.advanceTimersByTimeAsync(2000);
  // The flush at 600 ms sends 100 of `a` and the one valid id of `b`; the other 30 follow at 1200
  // ms.
  expect(counts()).toEqual([100, 1, 30]);
  // The clock has moved 2000 ms, so this is 299 s after the first report, just under five minutes.
  reportPostViews("a", [1n], Date.now() + 299_000 - 2000);
  await vi.advanceTimersByTimeAsync(2000);
  expect(counts()).toEqual([]);
  reportPostViews("a", [1n], Date.now() + 300_000);
  await vi.advanceTimersByTimeAsync(2000);
  expect(counts()).toEqual([1]);
});
