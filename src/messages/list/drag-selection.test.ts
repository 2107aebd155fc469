/*
 * Checks which messages a drag selects and how fast the list scrolls under the pointer.
 */
import { create } from "@bufbuild/protobuf";
import { MessageAction_MessagePinnedSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { expect, test } from "vitest";
import { buildListItems } from "./items";
import { testRow, testRows } from "./testing";
import { dragScrollStep, idsBetween } from "./use-drag-selection";

test("a range holds what is shown between two messages, albums whole", () => {
  const rows = [
    ...testRows(1, 2),
    testRow(3, { message: { isDeleted: true } }),
    ...testRows(4, 5, { groupedId: "a" }),
    testRow(0, { key: "p:x", isOwn: true }),
    testRow(6, {
      action: { case: "messagePinned", value: create(MessageAction_MessagePinnedSchema) },
    }),
    testRow(7),
  ];
  const items = buildListItems(rows, { lastReadMsgId: 0n, isBroadcast: false });
  // The ends may come in either order, while the result keeps that of the list. The deleted 3, the
  // unsent row and the notice 6 are left out.
  expect(idsBetween(items, "7", "2")).toEqual(["2", "4", "5", "7"]);
  expect(idsBetween(items, "4", "2")).toEqual(["2", "4", "5"]);
  // A notice can bound a range without being in it, and touching 5 brings in 4, the other half of
  // its album.
  expect(idsBetween(items, "6", "5")).toEqual(["4", "5"]);
  expect(idsBetween(items, "7", "9")).toEqual([]);
});

// With edges at 100 and 800, 150 lies 50 inside the top and 760 lies 40 inside the bottom.
test.each([
  [400, 0],
  [150, -6],
  [90, -22],
  [760, 16],
  [900, 22],
])("a pointer at %i moves the list by %i", (y, expected) => {
  expect(dragScrollStep(y, { top: 100, bottom: 800 })).toBe(expected);
});
