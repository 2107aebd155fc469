/*
 * Pins down how the two stores notify: which listeners a write wakes, what they receive, and that
 * a snapshot outlives later writes. Listeners are called synchronously, so the calls are compared
 * right after the writes, without waiting. The last test guards the cost of a single write by
 * time.
 */
import { expect, test, vi } from "vitest";
import { TableStore } from "./table-store";
import { ValueStore } from "./value-store";

test("an identical write wakes nobody, a whole-table write wakes every key", () => {
  const table = new TableStore<{ n: number }>();
  const [onA, onB, onTable] = [vi.fn(), vi.fn(), vi.fn()];
  table.listenKey("a", onA);
  table.listenKey("b", onB);
  table.listen(onTable);
  const row = { n: 1 };
  table.setKey("a", row);
  table.setKey("a", row);
  table.delKey("missing");
  // Of three writes only the first counts: the same row again and the deletion of a missing key
  // change nothing.
  expect([onA, onB].map((listener) => listener.mock.calls.length)).toEqual([1, 0]);
  expect(onTable.mock.calls).toEqual([["a"]]);
  table.hydrate([["c", row]]);
  table.clear();
  // Both whole-table writes wake each key listener, whatever its row: `a` goes from 1 to 3, `b`
  // from 0 to 2.
  expect([onA, onB].map((listener) => listener.mock.calls.length)).toEqual([3, 2]);
  expect(onTable.mock.calls.slice(1)).toEqual([[undefined], [undefined]]);
});

test("a copy of the table stays as it was", () => {
  const table = new TableStore([["a", 1]]);
  const before = table.byId();
  table.setKey("a", 2);
  expect([before.get("a"), table.byId().get("a")]).toEqual([1, 2]);
});

test("who unsubscribes inside a notification doesn't silence the others", () => {
  const value = new ValueStore(0);
  const heard: string[] = [];
  const stop = value.listen(() => {
    heard.push("first");
    stop();
  });
  value.listen(() => heard.push("second"));
  value.set(1);
  value.set(2);
  expect(heard).toEqual(["first", "second", "second"]);
});

test("single writes stay cheap however large the table is", () => {
  const writeAll = () => {
    const table = new TableStore<number>();
    table.listenKey("row 1", () => {});
    const start = performance.now();
    for (let index = 0; index < 5000; index++) table.setKey(`row ${index}`, index);
    return performance.now() - start;
  };
  // The best of several: a busy machine is no fault of the table.
  expect(Math.min(...Array.from({ length: 5 }, writeAll))).toBeLessThan(50);
});
