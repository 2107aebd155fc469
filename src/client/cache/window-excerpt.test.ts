/*
 * Checks which messages an excerpt keeps, which slice becomes active and which reactions stay. The
 * expected ids follow from the limits in `window-excerpt.ts`, so a change there changes the
 * numbers here.
 */
import { create } from "@bufbuild/protobuf";
import { MessageSchema, ReactionSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { expect, test } from "vitest";
import { emptyWindow, refreshWindowView, type TimelineWindow } from "../world/timeline-window";
import { excerptOf } from "./window-excerpt";

/**
 * Both ends are included: `run(1, 500)` has 500 messages.
 */
const run = (from: number, to: number) => ({
  messages: Array.from({ length: to - from + 1 }, (_, index) =>
    create(MessageSchema, { msgId: BigInt(from + index) }),
  ),
});
const reaction = create(ReactionSchema);

/** Two runs, the second one on screen up to the last message. */
const longWindow: TimelineWindow = refreshWindowView(
  {
    ...emptyWindow(),
    slices: [run(1, 500), run(1001, 5000)],
    active: 1,
    reactions: new Map(["7", "2001", "4999"].map((msgId) => [`${msgId}:boris`, reaction])),
  },
  5000n,
);
/**
 * Shows each slice as its first and last id, turned from bigint to number to compare with plain
 * literals.
 */
const idsOf = ({ slices }: TimelineWindow) =>
  slices.map(({ messages }) => [messages[0]?.msgId, messages.at(-1)?.msgId].map(Number));

test.each([
  { reader: "in the middle", at: 2000n, middle: [[1900, 2100]], active: 1, atTail: false, left: 2 },
  { reader: "near the end", at: 4700n, middle: [], active: 1, atTail: true, left: 1 },
  { reader: "who has read nothing", at: 0n, middle: [], active: 1, atTail: true, left: 1 },
])("of a long window its ends are stored, and what lies around a reader $reader", (row) => {
  const stored = excerptOf(longWindow, row.at);
  // The end alone starts at 4801. Around reader 4700 lie 4600 to 4800, which touch it, so both
  // become one slice from 4600.
  const end = row.at === 4700n ? 4600 : 4801;
  expect(idsOf(stored)).toEqual([[301, 500], ...row.middle, [end, 5000]]);
  expect(stored).toMatchObject({ active: row.active, atTail: row.atTail, hasOlder: true });
  expect(stored.messages).toBe(stored.slices[row.active]?.messages);
  // Message 7 is cut away in each case and 4999 is kept; 2001 is kept only around the reader at
  // 2000.
  expect(stored.reactions.size).toBe(row.left);
});

test("a window of usual length is stored as it is", () => {
  // Exactly 2000 messages, the most that are stored whole; `toBe` asks for the same object back.
  const window = { ...longWindow, slices: [run(1, 2000)], active: 0 };
  expect(excerptOf(window, 1000n)).toBe(window);
});
