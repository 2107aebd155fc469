/*
 * Checks derived values against plain functions that compute the same without memory. Each seed
 * builds a graph of nine values over three value stores and one table; forty steps then write at
 * random and begin or stop listening to one of the values. About one step in three waits a turn
 * and compares everything, so several writes often pile up in between.
 */
import { expect, test } from "vitest";
import { type Derived, derived } from "./derived";
import { TableStore } from "./table-store";
import { ValueStore } from "./value-store";

const turn = () => new Promise((resolve) => setTimeout(resolve));

/** Numbers below `most` that look random and come again with the same seed. */
function numbersOf(seed: number): (most: number) => number {
  // Never starts at 0, which the multiplication below couldn't leave: seed 0 begins at 13, and its
  // first product is 13 * 48,271 = 627,523.
  let last = seed * 7919 + 13;
  return (most) => {
    last = (last * 48_271) % 2_147_483_647;
    return last % most;
  };
}

// Two of them end alike: a table tells them apart only when they are there.
const keys = ["a", "b", "carl", "earl"];

/** Values that read stores and one another, and the same without any memory. */
function makeGraph(random: (most: number) => number) {
  const values = [0, 1, 2].map((value) => new ValueStore(value));
  const table = new TableStore<number>();
  const anyValue = () => values[random(values.length)] as ValueStore<number>;
  const anyKey = () => keys[random(keys.length)] as string;
  const shown: Derived<number>[] = [];
  const plain: (() => number)[] = [];
  for (let index = 0; index < 9; index++) {
    const [one, other, key, kind] = [anyValue(), anyValue(), anyKey(), random(6)];
    // Both places lie below the index, so values read only earlier ones and no cycle can arise.
    // `|| 1` keeps index 0 from a remainder by 0, which is NaN.
    const [x, y] = [random(index || 1), random(index || 1)];
    const compute = (of: (place: number) => number) => () => {
      if (kind === 0) return one.get() + (table.get(key) ?? -5);
      if (kind === 1) return [...table.values()].reduce((sum, row) => sum + row, 0) % 4;
      if (kind === 2) return table.has(key) ? other.get() : table.size;
      // At place 0 both x and y are 0 and would name the value itself.
      if (index === 0) return one.get();
      if (kind === 3) return one.get() % 2 ? of(x) : of(y);
      return kind === 4 ? (of(x) + of(y)) % 3 : Math.min(1, of(x));
    };
    plain.push(compute((place) => plain[place]?.() ?? 0));
    shown.push(derived(compute((place) => shown[place]?.get() ?? 0)));
  }
  const write = () => {
    const what = random(3);
    if (what === 0) anyValue().set(random(3));
    else if (what === 1) table.setKey(anyKey(), random(4));
    else table.delKey(anyKey());
  };
  return { shown, plain, write };
}

test.each(Array.from({ length: 60 }, (_, seed) => seed))(
  "whatever is written, read and heard, all say what is true (seed %i)",
  async (seed) => {
    const random = numbersOf(seed);
    const { shown, plain, write } = makeGraph(random);
    const truth = () => plain.map((compute) => compute());
    const heard: (number | undefined)[] = [];
    const stops = new Map<number, () => void>();
    for (let step = 0; step < 40; step++) {
      // Counts down to 0 inclusive, so one to four writes.
      for (let count = random(4); count >= 0; count--) write();
      const place = random(shown.length);
      const one = shown[place] as Derived<number>;
      // Some look in the middle of a turn, begin to listen or leave.
      if (random(2)) expect(one.get()).toBe(truth()[place]);
      if (stops.has(place)) {
        stops.get(place)?.();
        stops.delete(place);
      } else {
        heard[place] = one.get();
        stops.set(
          place,
          one.listen(() => {
            heard[place] = one.get();
          }),
        );
      }
      if (random(3)) continue;
      await turn();
      // Listeners are compared only after the turn; in the middle of one, just the direct read
      // above has to be true.
      for (const listening of stops.keys()) expect(heard[listening]).toBe(truth()[listening]);
      expect(shown.map((value) => value.get())).toEqual(truth());
    }
  },
);
