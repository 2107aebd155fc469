/*
 * Tests startDueWork against a real engine in a temporary folder, with jobs whose due times lie in
 * a map. The jobs write names into a shared list, which shows what ran and in which order.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { dayMs } from "@/lib/durations";
import { Clock } from "./clock";
import { type DueJob, startDueWork } from "./due-work";
import { Engine } from "./engine";

let folder: string;
let engine: Engine;
let stop: () => Promise<void>;
let done: string[];

/** Work that lies in a list in place of a table. */
function jobOf(due: Map<string, number>, work = (name: string) => void done.push(name)): DueJob {
  return {
    next: () => (due.size > 0 ? Math.min(...due.values()) : null),
    run(now) {
      for (const [name, time] of due) {
        if (time > now) continue;
        // Runs before the entry is deleted, so work that throws leaves its due time in place.
        work(name);
        due.delete(name);
      }
    },
  };
}

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "ulmera-"));
  engine = new Engine(folder, new Clock());
  done = [];
});
afterEach(async () => {
  // Comes before the engine closes, so that no timer fires on a closed one. A second call after a
  // test's own does no harm.
  await stop();
  engine.close();
  rmSync(folder, { recursive: true });
});

test("what was missed runs at the start, the rest at its time, also when that moves", async () => {
  const now = engine.clock.now();
  const due = new Map([
    ["missed", now - 1],
    ["far", now + 100 * dayMs],
  ]);
  stop = startDueWork(engine, [jobOf(due)]);
  expect(done).toEqual(["missed"]);
  engine.transact(() => due.set("new", engine.clock.now() + 20));
  expect(done).toEqual(["missed"]);
  await expect.poll(() => done).toEqual(["missed", "new"]);
  // Listeners are called within advance, so the result can be checked without waiting.
  engine.clock.advance(100 * dayMs);
  expect(done).toEqual(["missed", "new", "far"]);
});

test("work that fails waits for its next try and holds up no other", () => {
  const errors = vi.spyOn(console, "error").mockReturnValue();
  let tries = 0;
  const now = engine.clock.now();
  const failing = jobOf(new Map([["bad", now]]), () => {
    tries++;
    throw new Error("no");
  });
  stop = startDueWork(engine, [failing, jobOf(new Map([["good", now]]))]);
  engine.transact(() => {});
  // One second is less than the pause of 60 seconds after a failure, so neither this nor the
  // commit before it may cause a second try.
  engine.clock.advance(1000);
  expect([tries, done]).toEqual([1, ["good"]]);
  engine.clock.advance(60_000);
  expect(tries).toBe(2);
  expect(errors).toHaveBeenCalledTimes(2);
  errors.mockRestore();
});

test("stopping waits for what has begun", async () => {
  const due = new Map([["slow", engine.clock.now()]]);
  const slow: DueJob = {
    ...jobOf(due),
    async run(_, stopping) {
      // Clears the due time first: otherwise the job would still count as due while its promise is
      // pending.
      due.clear();
      await new Promise((resolve) => stopping.addEventListener("abort", resolve));
      done.push("gave up");
    },
  };
  stop = startDueWork(engine, [slow]);
  expect(done).toEqual([]);
  await stop();
  expect(done).toEqual(["gave up"]);
});
