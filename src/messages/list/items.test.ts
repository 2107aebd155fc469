/*
 * Builds lists from invented rows and compares them, written in a shorthand, with the expected
 * string. The table covers dates, groups, the unread divider, albums, deleted messages and calls,
 * each case changing only the options it needs. The last test instead feeds a former result back
 * in, to see which items survive as the same objects when older messages arrive.
 */
import { create } from "@bufbuild/protobuf";
import {
  MessageAction_CallEndedSchema,
  MessageAction_CallStartedSchema,
  MessageAction_MemberLeftSchema,
} from "@proto/ulmera/v1/domain/timeline_pb";
import { expect, test } from "vitest";
import type { MessageRow } from "@/derived/messages/message-row";
import { buildListItems, indexOfMessage, type ListItemOptions } from "./items";
import { testRow, testRows } from "./testing";

/**
 * With 0 a call has no range to be matched by, so its end takes the latest open start; a positive
 * id is looked up among the starts.
 */
const started = (callFromMsgId = 0n) =>
  ({
    case: "callStarted",
    value: create(MessageAction_CallStartedSchema, { callFromMsgId }),
  }) as const;
const ended = (callFromMsgId = 0n) =>
  ({
    case: "callEnded",
    value: create(MessageAction_CallEndedSchema, { callFromMsgId, callToMsgId: 9n }),
  }) as const;
const left = {
  case: "memberLeft",
  value: create(MessageAction_MemberLeftSchema),
} as const;

/**
 * Nothing read means no divider, so a case has to set `lastReadMsgId` before "*" can appear.
 */
const options: ListItemOptions = { lastReadMsgId: 0n, isBroadcast: false };

/**
 * The list in short: "|" for a date, "*" for the divider, "~3" for a notice, "~3<1" for one that
 * carries another. Messages of one group stand in one pair of brackets, those of an album are joined.
 */
const short = (rows: MessageRow[], change: Partial<ListItemOptions> = {}): string =>
  buildListItems(rows, { ...options, ...change })
    .map((item) => {
      if (item.kind === "date") return "|";
      if (item.kind === "unread") return "*";
      if (item.kind === "service") {
        return `~${item.row.msgId}${item.callStart ? `<${item.callStart.msgId}` : ""}`;
      }
      // Only an item of several messages has an `album`; otherwise its single row stands for it.
      const ids = (item.album ?? [item.row]).map(({ msgId }) => msgId).join("+");
      return `${item.isFirstInGroup ? "[" : ""}${ids}${item.isLastInGroup ? "]" : ""}`;
    })
    .join(" ");

// The gap may be exactly ten minutes, so 23:49 and 23:59 group; 00:03 is near but on a new day,
// and 00:13:01 is one second too late. In the album read in part, 2 is the first unread, but the
// album is taken as one item, so the divider waits until 4. Of the calls, start 3 replaces 2 as
// the open one, end 4 uses it up and end 5 finds none, while 6 finds 1 by its range.
test.each<[string, MessageRow[], Partial<ListItemOptions>, string]>([
  [
    "a run of one sender ends at midnight and after ten minutes",
    [
      testRow(1, { at: "5 23:49:00" }),
      testRow(2, { at: "5 23:59:00" }),
      testRow(3, { at: "6 00:03:00" }),
      testRow(4, { at: "6 00:13:01" }),
    ],
    {},
    "| [1 2] | [3] [4]",
  ],
  [
    "another sender and a notice begin a new run; in a channel only time does",
    [testRow(1), testRow(2, { senderId: "lev" }), testRow(3, { action: left }), testRow(4)],
    {},
    "| [1] [2] ~3 [4]",
  ],
  [
    "posts of a channel",
    [testRow(1), testRow(2, { senderId: "lev", isOwn: true })],
    { isBroadcast: true },
    "| [1 2]",
  ],
  ["nothing was read", testRows(1, 3), {}, "| [1 2 3]"],
  [
    "what was read isn't loaded",
    testRows(5, 7),
    { lastReadMsgId: 1n, hasOlder: true },
    "| [5 6 7]",
  ],
  ["some was read", testRows(1, 3), { lastReadMsgId: 1n }, "| [1 * 2 3]"],
  ["only the last one is unread", testRows(1, 3), { lastReadMsgId: 2n }, "| [1 2 3]"],
  [
    "own messages are never unread",
    [testRow(1), testRow(2, { isOwn: true }), testRow(3), testRow(4)],
    { lastReadMsgId: 1n },
    "| [1] [2] * [3 4]",
  ],
  [
    "an album that was read in part",
    [...testRows(1, 3, { groupedId: "a" }), ...testRows(4, 5)],
    { lastReadMsgId: 1n },
    "| [1+2+3 * 4 5]",
  ],
  [
    "somebody else's photo doesn't join an album",
    [testRow(1, { groupedId: "a" }), testRow(2, { groupedId: "a", senderId: "lev" })],
    {},
    "| [1] [2]",
  ],
  [
    "a lone message of an album, and one that was deleted",
    [testRow(1, { groupedId: "a" }), testRow(2, { message: { isDeleted: true } })],
    {},
    "| [1]",
  ],
  ["only deleted ones", [testRow(1, { message: { isDeleted: true } })], {}, ""],
  [
    "calls pair by their range, else with the latest open one, which is used up then",
    [
      testRow(1, { action: started(5n) }),
      testRow(2, { action: started() }),
      testRow(3, { action: started() }),
      testRow(4, { action: ended() }),
      testRow(5, { action: ended() }),
      testRow(6, { action: ended(5n) }),
    ],
    {},
    "| ~2 ~4<3 ~5 ~6<1",
  ],
])("%s", (_, rows, change, expected) => {
  expect(short(rows, change)).toBe(expected);
});

test("items keep their identity, and their id when an older page comes in front", () => {
  const rows = [...testRows(11, 12, { groupedId: "a" }), ...testRows(13, 20)];
  const before = buildListItems(rows, options);
  // The rows come in a new array, so getting `before` itself back rests on comparing the items,
  // not the input.
  expect(buildListItems([...rows], options, before)).toBe(before);
  const older = [...testRows(5, 9, { senderId: "lev" }), testRow(10, { groupedId: "a" })];
  // Message 10 joins the album in front, which makes its item a new one, while the eight after it
  // stay equal.
  const now = buildListItems([...older, ...rows], options, before);
  expect(now.slice(-8)).toEqual(before.slice(-8));
  // The line above compares contents only; this one asks for the very same object.
  expect(now.at(-8)).toBe(before.at(-8));
  // The grown album is still "a" and the date is still named by its midnight, though the keys of
  // both have changed.
  expect(now.map(({ id }) => id)).toEqual(expect.arrayContaining(before.map(({ id }) => id)));
  expect(indexOfMessage(now, 12n)).toBe(now.findIndex(({ id }) => id === "a"));
});
