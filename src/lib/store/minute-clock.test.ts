/*
 * Under fake timers, follows the minute clock through a derived value: first unheard, then with a
 * listener, then after that listener left.
 */
import { afterEach, expect, test, vi } from "vitest";
import { minuteMs } from "@/lib/durations";
import { derived } from "./derived";
import { minuteClock } from "./minute-clock";

afterEach(() => void vi.useRealTimers());

test("what was worked out for a minute is worked out for the next, heard or not", () => {
  vi.useFakeTimers({ now: 90_000 });
  const age = derived(() => minuteClock.get() / minuteMs);
  expect(age.get()).toBe(1);
  vi.setSystemTime(125_000);
  expect(age.get()).toBe(2);
  const heard = vi.fn();
  const stop = age.listen(heard);
  vi.advanceTimersByTime(60_000);
  expect([heard.mock.calls.length, age.get()]).toEqual([1, 3]);
  stop();
  // The timer still pending fires once, finds nobody and isn't set again.
  vi.advanceTimersByTime(120_000);
  expect(vi.getTimerCount()).toBe(0);
});
