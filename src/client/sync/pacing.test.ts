import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { coreLogger, LogLevel } from "@/wire/core-logger";
import { BatchApplier } from "./batch-applier";
import { RedialPace } from "./redial-pace";

beforeEach(() => coreLogger.setLevel(LogLevel.Off));
afterEach(() => {
  coreLogger.setLevel(LogLevel.Warn);
  vi.restoreAllMocks();
});

test.each([
  [
    "broken ones wait twice as long each time",
    Array(8).fill(["broken", 500]),
    [50, 100, 200, 400, 800, 1600, 2000, 2000],
  ],
  [
    "a long run is forgiven",
    [
      ["broken", 0],
      ["broken", 0],
      ["broken", 31_000],
    ],
    [50, 100, 50],
  ],
  [
    "a clean end is followed at once",
    [
      ["broken", 0],
      ["broken", 0],
      ["clean", 2000],
      ["clean", 0],
    ],
    [50, 100, 200, 50],
  ],
  [
    "ends in a loop count as broken until one run lasts",
    [...Array(5).fill(["clean", 10]), ["clean", 1000], ["clean", 10]],
    [50, 50, 50, 100, 200, 400, 50],
  ],
])("pauses between streams: %s", (_, endings, pauses) => {
  vi.spyOn(Math, "random").mockReturnValue(2 / 3);
  const pace = new RedialPace();
  expect(endings.map(([how, ms]) => Math.round(pace.next(how === "broken", ms).delayMs))).toEqual(
    pauses,
  );
});

/** A clock that work and pauses move, and what was applied between the pauses. */
function timeline(isHidden: boolean) {
  let nowMs = 0;
  const log: (number | string)[] = [];
  const clock = {
    now: () => nowMs,
    hidden: () => isHidden,
    defer(work: () => void, ms: number) {
      if (ms > 0) log.push(`pause ${ms}`);
      nowMs += ms;
      setImmediate(work);
    },
  };
  const apply = (ms: number) => {
    nowMs += ms;
    log.push(ms);
  };
  return { clock, log, apply };
}

test.each([
  [false, [3, 3, 3, "pause 16", 40, "pause 40", 1]],
  [true, [3, 3, 3, 40, 1]],
])(
  "work is cut into slices, with pauses while somebody looks (hidden: %s)",
  async (isHidden, expected) => {
    const { clock, log, apply } = timeline(isHidden);
    const settle = vi.fn(async () => {});
    const applier = new BatchApplier({ apply, settle, fail: () => {} }, clock);
    for (const ms of [3, 3, 3, 40, 1]) void applier.push(ms);
    await vi.waitFor(() => expect(log).toEqual(expected));
    expect(settle).toHaveBeenCalledTimes(3);
  },
);

test("who brings too much waits until some of it is applied", async () => {
  const { clock, log, apply } = timeline(true);
  const applier = new BatchApplier({ apply, settle: async () => {}, fail: () => {} }, clock);
  for (let index = 0; index < 511; index++) expect(applier.push(1)).toBeUndefined();
  await applier.push(1);
  expect(log.length).toBeGreaterThan(0);
  expect(log.length).toBeLessThan(100);
});

test("nothing is applied behind a failure", async () => {
  const { clock, log } = timeline(true);
  const fail = vi.fn();
  const apply = (item: string) => {
    if (item === "bad") throw new Error(item);
    log.push(item);
  };
  const applier = new BatchApplier({ apply, settle: async () => {}, fail }, clock);
  for (const item of ["good", "bad", "late"]) void applier.push(item);
  await vi.waitFor(() => expect(fail).toHaveBeenCalledTimes(1));
  void applier.push("later");
  await new Promise((resolve) => setImmediate(resolve));
  expect(log).toEqual(["good"]);
});
