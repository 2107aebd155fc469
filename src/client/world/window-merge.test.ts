/*
 * Tests how `mergeIntoWindow` fits pages of messages into the slices of a window. Fixed cases
 * cover slices that join and the choice of the active one. A randomised test then compares the
 * result with a plain map of the newest copies.
 */
import { create } from "@bufbuild/protobuf";
import { type Message, MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { expect, test } from "vitest";
import { emptyWindow, firstIdOf, lastIdOf, type TimelineWindow } from "./timeline-window";
import { mergeIntoWindow } from "./window-merge";

/**
 * Both ends are included: `run(3, 5)` gives ids 3, 4 and 5. The copy number travels in
 * `createdAtMs`, so a test can tell which copy of a message was kept.
 */
const run = (first: number, last: number, copy = 0): Message[] =>
  Array.from({ length: last - first + 1 }, (_, index) =>
    create(MessageSchema, { msgId: BigInt(first + index), createdAtMs: BigInt(copy) }),
  );
const ranges = (window: TimelineWindow) =>
  window.slices.map((slice) => [Number(firstIdOf(slice)), Number(lastIdOf(slice))]);
const merged = (...pages: Message[][]) =>
  pages.reduce((window, page) => mergeIntoWindow(window, page, 400n), emptyWindow());

test.each([
  ["a message closes the gap", [run(1, 10), run(12, 20), run(11, 11)], [[1, 20]]],
  ["a page reaches over several slices", [run(5, 6), run(9, 9), run(1, 20)], [[1, 20]]],
  [
    "replies of a thread come with holes",
    [[...run(3, 4), ...run(9, 9)]],
    [
      [3, 4],
      [9, 9],
    ],
  ],
])("slices that touch are one: %s", (_, pages, expected) => {
  expect(ranges(merged(...pages))).toEqual(expected);
});

test("the active slice is the anchor's, else the one that was shown, wherever it lies now", () => {
  const shown = merged(run(100, 150));
  const before = mergeIntoWindow(shown, run(1, 20), 400n);
  // The older page lies in front, which moves the shown slice from index 0 to 1. Its 51 messages,
  // 100 to 150, are still the ones shown.
  expect([before.active, before.messages.length]).toEqual([1, 51]);
  const jumped = mergeIntoWindow(before, run(290, 310), 400n, 300n);
  // The anchor 300 lies in the third slice. That slice ends at 310, below the last id of 400, so
  // it isn't at the tail.
  expect([jumped.active, jumped.atTail]).toEqual([2, false]);
  // A thread's replies and live messages above a gap leave the reader where they are.
  expect(mergeIntoWindow(jumped, [...run(5, 5), ...run(400, 400)], 400n).active).toBe(2);
});

test("any order of pages gives the same runs, and the newest copy of each message", () => {
  const random = (below: number) => Math.floor(Math.random() * below);
  for (let round = 0; round < 50; round++) {
    const copies = new Map<number, number>();
    let window = emptyWindow();
    for (let copy = 1; copy <= 12; copy++) {
      const first = 1 + random(40);
      // Ids run from 1 to 47 at most, so pages often overlap. About one message in six is left
      // out, which gives pages with holes and now and then an empty one.
      const page = run(first, first + random(8), copy).filter(() => random(6) > 0);
      // Copy numbers rise with each page, so the last one noted for an id is the newest.
      for (const { msgId } of page) copies.set(Number(msgId), copy);
      // Handed over in falling order, so the merge can't rely on sorted pages.
      window = mergeIntoWindow(window, page.toReversed(), 50n);
    }
    const held = window.slices.flatMap(({ messages }) => messages);
    expect(held.map(({ msgId, createdAtMs }) => [Number(msgId), Number(createdAtMs)])).toEqual(
      [...copies].sort(([a], [b]) => a - b),
    );
    for (const [index, slice] of window.slices.entries()) {
      const next = window.slices[index + 1];
      // As many messages as the span of ids has numbers: together with the order checked above, no
      // id is missing within a slice.
      expect(slice.messages).toHaveLength(Number(lastIdOf(slice) - firstIdOf(slice)) + 1);
      // At least one id must be missing between neighbours. Slices ending at 10 and starting at 11
      // would have to be one.
      if (next) expect(firstIdOf(next)).toBeGreaterThan(lastIdOf(slice) + 1n);
    }
  }
});
