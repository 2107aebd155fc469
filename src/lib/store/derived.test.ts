/*
 * Drives derived values with writes to a table and a single value, both made anew for each test. A
 * look with get() is answered at once, while listeners are called from a timer or an animation
 * frame, so tests await turn() before they count those calls. Counts of compute tell a new
 * computation from a look that found nothing changed.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { derived } from "./derived";
import { unwatched } from "./reading";
import { TableStore } from "./table-store";
import { ValueStore } from "./value-store";

/**
 * Longer than the zero delay of the timer that wakes listeners, so that one fires first.
 */
const turn = () => new Promise((resolve) => setTimeout(resolve, 2));

let names: TableStore<string>;
let self: ValueStore<string>;
beforeEach(() => {
  names = new TableStore([
    ["anna", "Anna"],
    ["boris", "Boris"],
  ]);
  self = new ValueStore("anna");
});

test.each([true, false])("computed once for what it read (listened to: %s)", (isHeard) => {
  const compute = vi.fn(() => `Hi ${names.get(self.get())}`);
  const greeting = derived(compute);
  if (isHeard) greeting.listen(() => {});
  const look = () => [greeting.get(), compute.mock.calls.length];
  expect([look(), look()]).toEqual([
    ["Hi Anna", 1],
    ["Hi Anna", 1],
  ]);
  // A row that wasn't read: compute isn't called for it.
  names.setKey("boris", "Bob");
  expect(look()).toEqual(["Hi Anna", 1]);
  self.set("boris");
  // Two changes before the next look cost one computation, which now reads "boris" and no longer
  // "anna".
  names.setKey("boris", "Bo");
  expect(look()).toEqual(["Hi Bo", 2]);
  names.setKey("anna", "Ann");
  expect(look()).toEqual(["Hi Bo", 2]);
});

test("a missing row is followed by everybody who read it", () => {
  const carls = [0, 1].map(() => derived(() => `${names.get("carl")} ${names.get("carl")}`));
  const looks = () => carls.map((carl) => carl.get());
  // Both read it before anybody watches.
  expect(looks()).toEqual(["undefined undefined", "undefined undefined"]);
  const stops = carls.map((carl) => carl.listen(() => {}));
  names.setKey("carl", "Carl");
  expect(looks()).toEqual(["Carl Carl", "Carl Carl"]);
  names.delKey("carl");
  expect([looks()[0], names.size, [...names.keys()]]).toEqual([
    "undefined undefined",
    2,
    ["anna", "boris"],
  ]);
  // The other one still watches the place they share.
  stops[0]?.();
  names.setKey("carl", "Charles");
  expect(looks()).toEqual(["Charles Charles", "Charles Charles"]);
  stops[1]?.();
  names.delKey("carl");
  names.setKey("carl", "Carl");
  expect(looks()).toEqual(["Carl Carl", "Carl Carl"]);
});

test("a missing row is told from another one that came", async () => {
  const carl = derived(() => names.get("carl"));
  const heard = vi.fn();
  carl.listen(heard);
  const hears = async (key: string) => {
    names.setKey(key, key);
    await turn();
    return heard.mock.calls.length;
  };
  // Keys that end alike are missed in one place.
  expect([await hears("earl"), await hears("carl")]).toEqual([0, 1]);
});

test("listeners hear of a turn's writes once, and only when the result differs", async () => {
  const list = derived(
    () => [...names.values()].map((name) => name.length),
    (a, b) => `${a}` === `${b}`,
  );
  const sum = derived(() => list.get().reduce((total, length) => total + length, 0));
  const heard = vi.fn(() => sum.get());
  const stop = sum.listen(heard);
  const before = list.get();
  // "Boris" and "Borya" both have 5 letters: the new list [4, 5] is equal, so the old array stays
  // and sum isn't computed again.
  names.setKey("boris", "Borya");
  await turn();
  expect([heard.mock.calls.length, list.get() === before]).toEqual([0, true]);
  names.setKey("boris", "Bo");
  // Lengths are now [1, 2], so both writes together bring one call with 3.
  names.setKey("anna", "A");
  await turn();
  expect(heard.mock.results.map(({ value }) => value)).toEqual([3]);
  // Nobody is told of what was taken back within the turn.
  names.setKey("anna", "Anna");
  names.setKey("anna", "B");
  await turn();
  stop();
  names.clear();
  await turn();
  expect([heard.mock.calls.length, sum.get()]).toEqual([1, 0]);
});

test("who begins to listen within a turn of writes hears of the next one", async () => {
  const name = derived(() => names.get("anna"));
  const shown = derived(() => (self.get() === "anna" ? name.get() : "nobody"));
  shown.listen(() => {});
  self.set("boris");
  names.setKey("anna", "Ann");
  const heard = vi.fn(() => name.get());
  // The write made name stale while shown still watched it. It has to be computed here: mark()
  // passes over what is stale already, and the next write would go unheard.
  name.listen(heard);
  await turn();
  names.setKey("anna", "Annabel");
  await turn();
  expect(heard.mock.results.map(({ value }) => value)).toEqual(["Annabel"]);
});

test("who is called by a store already sees the new value", () => {
  const length = derived(() => names.get("anna")?.length);
  const seen: unknown[] = [];
  // Called within setKey, before the turn ends; length must be marked stale by then or it would
  // give 4.
  names.listenKey("anna", () => seen.push(length.get()));
  length.listen(() => {});
  names.setKey("anna", "Annabel");
  expect(seen).toEqual([7]);
});

test("an error is met by whoever looks, and gone with its cause", async () => {
  const strict = derived(() => {
    if (!names.has("carl")) throw new Error("no Carl");
    return unwatched(() => names.get("anna"));
  });
  const heard = vi.fn();
  strict.listen(heard);
  // The error is kept as the result and thrown at each look until "carl" arrives.
  expect(() => strict.get()).toThrow("no Carl");
  names.setKey("carl", "Carl");
  await turn();
  expect([heard.mock.calls.length, strict.get()]).toEqual([1, "Anna"]);
  // Read inside unwatched, "anna" is no source, so the old name stays.
  names.setKey("anna", "Ann");
  expect(strict.get()).toBe("Anna");
});

test("who listens hears before the next picture, and once", async () => {
  const frames: (() => void)[] = [];
  vi.stubGlobal("requestAnimationFrame", (frame: () => void) => frames.push(frame));
  // Ids are places counted from 1; a cancelled frame is replaced, not removed, so later ids still
  // fit.
  vi.stubGlobal("cancelAnimationFrame", (id: number) => frames.splice(id - 1, 1, () => {}));
  const heard = vi.fn();
  derived(() => names.get("anna")).listen(heard);
  names.setKey("anna", "Ann");
  // The frame comes before the timer and clears it, so the turn below adds no call.
  for (const frame of frames) frame();
  expect(heard).toHaveBeenCalledTimes(1);
  await turn();
  names.setKey("anna", "Annabel");
  await turn();
  // Now the timer came first and cancelled the frame.
  for (const frame of frames) frame();
  expect(heard).toHaveBeenCalledTimes(2);
  vi.unstubAllGlobals();
});
