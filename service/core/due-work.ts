import type { Engine } from "./engine";
import type { Steps } from "./turns";

/** One kind of work that waits for its time. Its due times lie in its own tables. */
export type DueJob = {
  /** The earliest due time, in epoch milliseconds; null when nothing waits. */
  next(): number | null;
  /**
   * Does what is due and removes or moves its due times: at once, or step by step where much can be due
   * at one moment. What waits for others goes on in the promise and gives up when `stopping` says so.
   */
  run(now: number, stopping: AbortSignal): void | Steps | Promise<void>;
};

/** Work that failed, or that is still due after it ran, waits this long for its next try. */
const PAUSE_MS = 60_000;
/** Steps that nobody notices. */
const AT_ONCE = 10;
/** A longer wait overflows a timer. */
const LONGEST_WAIT_MS = 2 ** 31 - 1;

/**
 * Runs work when it is due: at once what a stopped service has missed, and from then on by one timer,
 * which follows every change of the stored due times. Answers how to stop it.
 */
export function startDueWork(engine: Engine, jobs: readonly DueJob[]): () => Promise<void> {
  const { clock } = engine;
  const stopping = new AbortController();
  const running = new Set<Promise<void>>();
  const inSteps = new Set<DueJob>();
  const pausedUntil = new Map<DueJob, number>();
  let planned = Number.POSITIVE_INFINITY;
  let stopTimer = () => {};

  function dueTime(job: DueJob): number {
    if (inSteps.has(job)) return Number.POSITIVE_INFINITY;
    try {
      return Math.max(job.next() ?? Number.POSITIVE_INFINITY, pausedUntil.get(job) ?? 0);
    } catch (error) {
      console.error(error);
      return clock.now() + PAUSE_MS;
    }
  }

  function plan(): void {
    const next = Math.min(...jobs.map(dueTime));
    if (next === planned) return;
    stopTimer();
    planned = next;
    if (next === Number.POSITIVE_INFINITY) return;
    stopTimer = clock.after(Math.min(next - clock.now(), LONGEST_WAIT_MS), runDue);
  }

  function runDue(): void {
    const now = clock.now();
    for (const job of jobs) {
      if (dueTime(job) > now) continue;
      try {
        const rest = job.run(now, stopping.signal);
        if (rest && "next" in rest) goOn(job, rest, now);
        else if (rest) follow(rest);
      } catch (error) {
        console.error(error);
      }
      pauseIfDue(job, now);
    }
    planned = Number.NaN; // The timer is used up, so the same time needs a new one.
    plan();
  }

  function pauseIfDue(job: DueJob, now: number): void {
    if (dueTime(job) <= now) pausedUntil.set(job, now + PAUSE_MS);
  }

  /** A few things are done at once; what is left of a crowd takes turns with what people ask for. */
  function goOn(job: DueJob, steps: Steps, now: number): void {
    inSteps.add(job);
    const work = (most: number) => {
      let isDone = false;
      try {
        for (let count = 0; count < most && !isDone; count++) {
          isDone = stopping.signal.aborted || steps.next().done === true;
        }
      } catch (error) {
        isDone = true;
        console.error(error);
      }
      if (!isDone) {
        engine.turns.take(job, () => work(1));
        return;
      }
      inSteps.delete(job);
      if (stopping.signal.aborted) return;
      pauseIfDue(job, now);
      plan();
    };
    work(AT_ONCE);
  }

  function follow(rest: Promise<void>): void {
    const settled = rest.catch(console.error).then(() => {
      running.delete(settled);
    });
    running.add(settled);
  }

  engine.onCommit = plan;
  runDue();
  return async () => {
    engine.onCommit = () => {};
    stopTimer();
    stopping.abort();
    await Promise.all(running);
  };
}
