/*
 * Checks the window arithmetic on plain data, without rendering anything. Rows are built into list
 * items, a window or opening mode is computed from them, and `shown` turns the result back into
 * the first and last message id, so most expectations read as ids instead of offsets. Without an
 * unread divider the date sits at index 0 and message n of `itemsOf(1, 100)` at index n, 101 items
 * in all; a divider shifts the messages behind it by one.
 */
import { expect, test } from "vitest";
import type { SavedPosition } from "@/shell/navigation/scroll-positions";
import { buildListItems, indexOfMessage } from "./items";
import { testRow, testRows } from "./testing";
import {
  afterChange,
  chooseInitialListMode,
  down,
  grown,
  initialListWindow,
  type ListWindow,
  rangeOf,
  up,
  windowAround,
} from "./window";

const options = { lastReadMsgId: 0n, isBroadcast: false };
/** A date and the messages with these ids. */
const itemsOf = (first: number, last: number, lastReadMsgId = 0) =>
  buildListItems(testRows(first, last), { ...options, lastReadMsgId: BigInt(lastReadMsgId) });

/** The ids of the first and last message that a window shows. */
function shown(window: ListWindow | null, items: ReturnType<typeof itemsOf>) {
  if (!window) return null;
  const { start, end } = rangeOf(window, items.length);
  // Dates and the unread divider have no `row` and drop out, so a window of 24 items may show only
  // 23 messages.
  const ids = items
    .slice(start, end)
    .flatMap((item) => ("row" in item ? [Number(item.row.msgId)] : []));
  return [ids[0], ids.at(-1)];
}

test("a window grows at its edges, then slides, and asks for more at the ends", () => {
  const count = 300;
  let window: ListWindow | null = { endOffset: 0, size: 24 };
  const steps: ListWindow[] = [];
  // Ends because `up` returns null once the start is 0. The fifth step would be 184 items, so the
  // 4 above the limit of 180 are hidden at the end instead.
  while (window) {
    steps.push(window);
    window = up(window, count);
  }
  expect(steps.slice(0, 6).map(({ endOffset, size }) => [endOffset, size])).toEqual([
    [0, 24],
    [0, 64],
    [0, 104],
    [0, 144],
    [4, 180],
    [44, 180],
  ]);
  // The last window is { endOffset: 124, size: 180 }: it ends at 176, and its start is clamped to
  // 0.
  expect(rangeOf(steps.at(-1) as ListWindow, count).start).toBe(0);
  expect(down({ endOffset: 50, size: 180 })).toEqual({ endOffset: 10, size: 180 });
  expect(down({ endOffset: 10, size: 24 })).toEqual({ endOffset: 0, size: 34 });
  expect(down({ endOffset: 0, size: 24 })).toBeNull();
  expect(grown({ endOffset: 0, size: 76 }, count)).toEqual({ endOffset: 0, size: 80 });
  expect(grown({ endOffset: 0, size: 80 }, count)).toBeNull();
  // Only 300 - 280 = 20 items lie before this end, fewer than the 24 already allowed, so there is
  // nothing to add.
  expect(grown({ endOffset: 280, size: 24 }, count)).toBeNull();
});

test.each<[string, ListWindow, [number, number], boolean, (number | undefined)[] | null]>([
  ["new ones while the user reads above", { endOffset: 0, size: 24 }, [1, 300], false, [77, 100]],
  ["new ones while the list follows", { endOffset: 0, size: 24 }, [1, 103], true, [77, 103]],
  ["very many while the list follows", { endOffset: 0, size: 24 }, [1, 500], true, [321, 500]],
  ["an older page", { endOffset: 30, size: 24 }, [-40, 100], false, [47, 70]],
  ["the last one shown is gone", { endOffset: 0, size: 24 }, [1, 98], false, [75, 98]],
  ["another part of the history", { endOffset: 0, size: 24 }, [500, 600], false, null],
  ["another part of the same day", { endOffset: 0, size: 180 }, [500, 600], false, null],
])("after %s", (_, window, [first, last], follows, expected) => {
  // With 300 messages, message 100 has 301 - 100 - 1 = 200 items behind it, which becomes the new
  // offset. In the last case the window reaches back to the date, which must not count as a
  // survivor.
  const now = itemsOf(first, last);
  expect(shown(afterChange(window, itemsOf(1, 100), now, follows), now)).toEqual(expected);
});

test("an unchanged end keeps the very window", () => {
  const window = { endOffset: 3, size: 24 };
  // `toBe` asks for the same object, not an equal one. Both lists have message 97 just before the
  // 3 hidden items, so the window is returned untouched.
  expect(afterChange(window, itemsOf(10, 100), itemsOf(1, 100), false)).toBe(window);
});

test.each<[string, SavedPosition | undefined, number, object]>([
  [
    "left above",
    { dist: 97, anchorKey: "m:40", anchorTop: -7 },
    50,
    { mode: "saved", anchorKey: "m:40", anchorTop: -7 },
  ],
  [
    "left near the end",
    { dist: 96, anchorKey: "m:40" },
    50,
    { mode: "unread", rowKey: "unread-divider" },
  ],
  ["left at a message that is gone", { dist: 900, anchorKey: "m:140" }, 0, { mode: "bottom" }],
  ["never seen", undefined, 50, { mode: "unread", rowKey: "unread-divider" }],
  ["all read", undefined, 100, { mode: "bottom" }],
])("where a list opens: %s", (_, saved, lastReadMsgId, expected) => {
  // A distance of 97 is kept and 96 is not; a kept place wins over the divider, and one whose
  // anchor is gone falls through.
  expect(chooseInitialListMode(itemsOf(1, 100, lastReadMsgId), saved)).toEqual(expected);
});

test("an anchor that has joined an album leads to the album", () => {
  const album = [1, 2, 3].map((id) => testRow(id, { groupedId: "a" }));
  const items = buildListItems([...album, ...testRows(4, 90)], options);
  const saved = { dist: 500, anchorKey: "m:3", anchorTop: 4 };
  // The key stays that of the single message, although the item found for it is the album.
  expect(chooseInitialListMode(items, saved)).toEqual({
    mode: "saved",
    anchorKey: "m:3",
    anchorTop: 4,
  });
});

test("the first window has four items above the divider, and the saved message in its middle", () => {
  const items = itemsOf(1, 100, 50);
  const windowFor = (saved?: SavedPosition) => {
    const endOffset = initialListWindow(items, chooseInitialListMode(items, saved));
    return shown({ endOffset, size: 24 }, items);
  };
  // The divider has index 51, so the window covers indexes 47 to 70: four messages, the divider,
  // and messages 51 to 69.
  expect(windowFor()).toEqual([47, 69]);
  expect(windowFor({ dist: 900, anchorKey: "m:30" })).toEqual([18, 41]);
  // Index 2 + 12 would end at 14; the end is raised to 24 so that the window stays full, with the
  // date as its first item.
  expect(windowFor({ dist: 900, anchorKey: "m:2" })).toEqual([1, 23]);
  expect(shown(windowAround(indexOfMessage(items, 70n), items.length), items)).toEqual([58, 81]);
  // Message 99 has index 100, and 100 + 12 is cut to the 102 items there are.
  expect(shown(windowAround(indexOfMessage(items, 99n), items.length), items)).toEqual([77, 100]);
});
