/*
 * Runs an IdleQueue against a faked requestIdleCallback, whose planned turns the test starts by
 * hand with a chosen time left.
 */
import { afterEach, expect, test, vi } from "vitest";
import { IdleQueue } from "./idle";

afterEach(() => void vi.unstubAllGlobals());

test("what waits is done in its order, as far as there is time, and all of it when it is needed", () => {
  const planned: ((idle: { timeRemaining(): number }) => void)[] = [];
  vi.stubGlobal("requestIdleCallback", (work: (typeof planned)[number]) => planned.push(work));
  const queue = new IdleQueue(100);
  const done: number[] = [];
  const add = (count: number) => {
    const first = next;
    for (; next < first + count; next++) {
      const number = next;
      queue.add(() => done.push(number));
    }
  };
  let next = 0;
  const inOrder = (count: number) => Array.from({ length: count }, (_, index) => index);

  add(50);
  expect(done).toEqual([]);
  // A busy page gives it no time at all, only its turn.
  planned.shift()?.({ timeRemaining: () => 0 });
  // One batch of 20 runs before time is asked for; the other 30 are planned anew.
  expect(done).toEqual(inOrder(20));
  expect(planned).toHaveLength(1);
  queue.finish();
  // This turn was planned before finish() and finds nothing left.
  planned.shift()?.({ timeRemaining: () => 5 });
  expect(done).toEqual(inOrder(50));
  expect(planned).toHaveLength(0);

  // The hundredth add reaches the limit, so no turn is needed.
  add(100);
  expect(done).toEqual(inOrder(150));
});
