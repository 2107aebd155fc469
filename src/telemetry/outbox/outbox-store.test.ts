/*
 * Checks the store's limits, claims and retry delays against an in-memory IndexedDB. Each test
 * gets a new database name and a clock that moves only when told, so ages and leases are exact.
 */
import "fake-indexeddb/auto";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type ErrorOutboxEntry, ErrorOutboxStore, errorOutboxRetryDelay } from "./outbox-store";

let name = "";
let count = 0;
beforeEach(() => {
  // Only Date is faked: the database schedules its own work with timers, which must keep running.
  vi.useFakeTimers({ now: 1_000_000, toFake: ["Date"] });
  name = `outbox-${++count}`;
});
afterEach(() => vi.useRealTimers());

const open = () => new ErrorOutboxStore(name, { maxBytes: 100, maxEntries: 3 });
const row = (id: string, more: Partial<ErrorOutboxEntry> = {}): ErrorOutboxEntry => ({
  id,
  payload: id,
  bytes: 10,
  created: Date.now(),
  expires: Date.now() + 5000,
  next: 0,
  attempts: 0,
  ...more,
});
const ids = (entries: readonly ErrorOutboxEntry[]) => entries.map(({ id }) => id).join("");

test("the oldest make room for a new row, and what is old or broken goes", async () => {
  const store = open();
  await store.put(row("a"));
  // Makes "a" older than the rest, so it is the one to go when "d" arrives as a fourth row.
  vi.advanceTimersByTime(1);
  for (const id of "bc") await store.put(row(id));
  expect(await store.put(row("d"))).toEqual({ stored: true, evicted: 1 });
  // Three rows of 10 bytes plus 85 make 115. Dropping one leaves 105, still over 100, so a second
  // goes and 95 remain.
  expect(await store.put(row("e", { bytes: 85 }))).toEqual({ stored: true, evicted: 2 });
  // A row larger than the whole limit is refused without evicting anything.
  expect(await store.put(row("f", { bytes: 101 }))).toEqual({ stored: false, evicted: 0 });
  expect(await store.stats()).toEqual({ entries: 2, bytes: 95, oldestAgeMs: 0 });
  // Exactly 5000 ms reaches the expiry time, and that already counts as expired.
  vi.advanceTimersByTime(5000);
  expect(await store.claim("me", true)).toEqual({ entries: [], expired: 2, waiting: 0 });
  // A fractional size marks a broken row, which the next put removes.
  await store.put(row("g", { bytes: 1.5 }));
  expect(await store.put(row("h"))).toEqual({ stored: true, evicted: 1 });
});

test("nobody sends what somebody else is sending, and a failed row waits", async () => {
  const [mine, other] = [open(), open()];
  // The long life keeps the row from expiring while the claim on it runs out.
  await mine.put(row("a", { expires: Date.now() + 500_000 }));
  const { entries } = await mine.claim("mine", false);
  expect(ids(entries)).toBe("a");
  expect((await other.claim("other", true)).entries).toEqual([]);

  vi.advanceTimersByTime(30_000);
  expect(ids((await other.claim("other", false)).entries)).toBe("a");
  // The first owner finishes too late: the row now belongs to the other, so it stays.
  await mine.finish(entries, "mine", true);
  expect(await mine.stats()).toMatchObject({ entries: 1 });

  await other.finish(entries, "other", false);
  expect((await other.claim("other", false)).entries).toEqual([]);
  expect((await other.claim("other", true)).entries).toMatchObject([{ id: "a", attempts: 1 }]);
});

test("a store that another tab deletes is of no more use", async () => {
  const store = open();
  await store.put(row("a"));
  await new Promise((resolve) => {
    indexedDB.deleteDatabase(name).onsuccess = resolve;
  });
  await expect(store.stats()).rejects.toThrow("outbox_closed");
});

// The base doubles from 1000 ms, so three failures give 4000, and it is capped at 30,000. The
// random part adds up to nearly the same again.
test.each([
  [1, 1000, 1999],
  [3, 4000, 7999],
  [6, 30_000, 59_999],
  [50, 30_000, 59_999],
])("after %i failures a row waits %i to %i ms", (attempts, least, most) => {
  expect(errorOutboxRetryDelay(attempts, () => 0)).toBe(least);
  expect(errorOutboxRetryDelay(attempts, () => 0.99999)).toBe(most);
});
