import type { Engine } from "./engine";

/** One kind of work that waits for its time. Its due times lie in its own tables. */
export type DueJob = {
  /** The earliest due time, in epoch milliseconds; null when nothing waits. */
  next(): number | null;
  /**
   * Does what is due and removes or moves its due times. What takes longer goes on in the promise and
   * gives up when `stopping` says so.
   */
  run(now: number, stopping: AbortSignal): void | Promise<void>;
};

/** Work that failed, or that is still due after it ran, waits this long for its next try. */
const PAUSE_MS = 60_000;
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
  const pausedUntil = new Map<DueJob, number>();
  let planned = Number.POSITIVE_INFINITY;
  let stopTimer = () => {};

  function dueTime(job: DueJob): number {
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
        if (rest) follow(rest);
      } catch (error) {
        console.error(error);
      }
      if (dueTime(job) <= now) pausedUntil.set(job, now + PAUSE_MS);
    }
    planned = Number.NaN; // The timer is used up, so the same time needs a new one.
    plan();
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
