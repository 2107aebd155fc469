/*
 * Checks the pieces that make up an error record, without a client around them: the strict JSON
 * copy, the exception reader, the budget of a snapshot, and ids. The reader here has small limits,
 * so the counts expected below follow from them. Snapshots come from a helper whose two arguments
 * set how large they are.
 */
import { expect, test } from "vitest";
import { bytes } from "@/lib/telemetry/bytes";
import { budgetSnapshot } from "./budget-snapshot";
import { exceptionReader } from "./exception-reader";
import { materialize } from "./materialize";
import { id } from "./measures";
import type { AppDebugSnapshot } from "./records";

/**
 * Length 2 with the second slot empty: one item gets copied against a length of 2, which gives
 * `sparse_array`.
 */
const holes = new Array(2);
holes[0] = 1;
const loop: unknown[] = [];
loop.push(loop);

test.each([
  ["not_json", Number.NaN],
  ["not_json", { a: undefined }],
  ["cyclic_json", loop],
  ["not_plain_json", new Date()],
  ["symbol_key", { [Symbol("a")]: 1 }],
  ["not_data_property", Object.defineProperty({}, "a", { get: () => 1, enumerable: true })],
  ["array_property", Object.assign([1], { extra: 2 })],
  ["sparse_array", holes],
])("JSON can't hold it: %s", (code, value) => {
  expect(() => materialize(value)).toThrow(new TypeError(code));
});

test("what JSON holds is copied, twice when it stands twice", () => {
  const shared = { a: [1, "x", null, true] };
  // In brackets `__proto__` is an ordinary key. Written plainly in a literal it would address the
  // prototype, and there would be no key to copy. The shared object stands twice but not inside
  // itself, so it must not count as a cycle.
  const copy = materialize({ first: shared, second: shared, ["__proto__"]: 1 });
  expect(JSON.stringify(copy)).toBe(
    JSON.stringify({ first: shared, second: shared, ["__proto__"]: 1 }),
  );
});

const read = exceptionReader({ maxDepth: 8, maxNodes: 16 });

test("errors are read with their causes, whatever they do when read", () => {
  expect(read("just a text", "manual", true)).toEqual({
    message: "just a text",
    mechanism: "manual",
    handled: true,
  });
  expect(read(null, "manual")).toEqual({ message: "null", mechanism: "manual" });

  const own = new Error("outer", { cause: 5 });
  // A cause need not be an error: the number 5 becomes a node with its text as message.
  expect(read(own, "manual")).toMatchObject({ type: "Error", cause: { message: "5" } });
  own.cause = own;
  expect(read(own, "manual").cause).toEqual({ incomplete: "cycle" });

  // Each text is read in a `try` of its own, so a `name` that throws costs the type and leaves the
  // message.
  const hostile = Object.defineProperty(new Error("still read"), "name", {
    get() {
      throw new Error("no");
    },
  });
  expect(read(hostile, "manual")).toMatchObject({
    message: "still read",
    incomplete: "unreadable",
  });
});

test("an error of endless errors costs only so much", () => {
  const many = new AggregateError(Array.from({ length: 20 }, () => new Error("one")));
  expect(read(many, "manual")).toMatchObject({ incomplete: "limit" });
  // Of the 16 nodes allowed, the outer error takes one, which leaves 15 for its 20 errors.
  expect(read(many, "manual").errors).toHaveLength(15);
  let deep = new Error("bottom");
  for (let level = 0; level < 12; level++) deep = new Error("above", { cause: deep });
  // Levels 0 to 8 are read, so nine of the 13 errors in the chain have a message; the tenth node
  // is a `limit` marker without one.
  expect(JSON.stringify(read(deep, "manual")).match(/"message"/g)).toHaveLength(9);
  // One limit below the range of 1 to 256, one above it.
  for (const limits of [{ maxDepth: 0 }, { maxNodes: 257 }]) {
    expect(() => exceptionReader(limits)).toThrow("invalid_exception_limits");
  }
});

/**
 * Items differ in `sequence` alone, counted from 0 for the oldest, so a test can tell which of
 * them were dropped.
 */
function snapshotOf(items: number, sources: Record<string, string>): AppDebugSnapshot {
  const moment = { monotonicMs: 1, timestampUnixNano: "1000000" };
  return {
    ...moment,
    schema: "app-debug",
    schemaVersion: 1,
    kind: "snapshot",
    snapshotId: "s",
    runtime: { id: "r", sequence: items },
    state: {
      sources: Object.entries(sources).map(([name, value]) => ({
        name,
        registrationId: name,
        capturedAtUnixNano: "1",
        monotonicMs: 1,
        status: "ok",
        value,
      })),
    },
    history: {
      enabled: true,
      sinceUnixNano: "1",
      evictedCount: 0,
      truncatedCount: 0,
      items: Array.from({ length: items }, (_, sequence) => ({
        ...moment,
        id: "i",
        sequence,
        kind: "breadcrumb",
        name: "tap",
      })),
    },
    diagnostics: [],
  };
}

test("a snapshot loses as little as makes it fit: old history first, then large sources", () => {
  const snapshot = snapshotOf(40, { small: "x", large: "x".repeat(3000) });
  // Without limits of its own the call must leave a snapshot of this size as it is.
  expect(budgetSnapshot(snapshot)).toEqual(snapshot);

  const shorter = budgetSnapshot(snapshot, { maxBytes: 5000, maxHistoryEntries: 30 });
  expect(bytes(shorter)).toBeLessThanOrEqual(5000);
  expect(shorter.diagnostics).toEqual([{ code: "snapshot_budget", stage: "serialize" }]);
  const { truncatedCount = 0, items } = shorter.history;
  expect(truncatedCount + items.length).toBe(40);
  // Puts the last dropped item back in front of those that stayed. If the result still fitted into
  // 5000 bytes, more history had gone than was needed.
  const oneMore = { ...shorter.history, truncatedCount: truncatedCount - 1 };
  const dropped = snapshot.history.items[truncatedCount - 1];
  expect(dropped).toBeDefined();
  expect(
    bytes({ ...shorter, history: { ...oneMore, items: [dropped, ...items] } }),
  ).toBeGreaterThan(5000);

  // The large source alone has 3000 characters, so 1500 bytes can't hold it even with no history
  // left. The small one has to stay readable.
  const tiny = budgetSnapshot(snapshot, { maxBytes: 1500 });
  expect(tiny.history.items).toEqual([]);
  expect(tiny.state.sources.map(({ status }) => status)).toEqual(["ok", "error"]);
  expect(
    budgetSnapshot(snapshot, { maxBytes: 0 }).state.sources.every(({ status }) => status !== "ok"),
  ).toBe(true);

  // Neither a negative size nor half an entry is a usable limit: the expected outcome is a
  // diagnostic and all 40 items kept.
  const odd = budgetSnapshot(snapshot, { maxBytes: -1, maxHistoryEntries: 1.5 });
  expect(odd.diagnostics).toEqual([{ code: "snapshot_options", stage: "capture" }]);
  expect(odd.history.items).toHaveLength(40);
});

test("ids are random ones of the fourth kind", () => {
  // 200 ids take 3200 random bytes and the pool holds 1024, so this runs across several refills.
  const ids = Array.from({ length: 200 }, id);
  expect(new Set(ids).size).toBe(200);
  // The fixed 4 and the 8, 9, a or b come from the bits that `id` sets in bytes 6 and 8, counted
  // from 0.
  for (const one of ids)
    expect(one).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/);
});
