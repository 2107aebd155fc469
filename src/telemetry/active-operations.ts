import { type Context, trace } from "@opentelemetry/api";

/** An operation that hasn't ended. */
export type ActiveOperation = {
  readonly name: string;
  readonly context: Context;
  /** The operation that waits for this one. */
  readonly parent?: Context;
  /** Off for what may well be silent for long. */
  readonly isWatched?: boolean;
  /** Ends it as cancelled. */
  readonly interrupt: () => void;
};

type Entry = ActiveOperation & {
  readonly startedAt: number;
  lastProgress: number;
  /** Reported as stuck since it last went on. */
  isReported: boolean;
};

const checkEveryMs = 5000;
const stuckAfterMs = 60_000;
const maxAncestors = 64;

/** What is told of an operation that is silent for so long. */
export const stallError = (): Error =>
  new Error(`Operation made no progress for ${stuckAfterMs / 1000} seconds`);

const idOf = (context: Context | undefined) => context && trace.getSpanContext(context)?.spanId;

/** All that runs in a program, and a watch for what no longer goes on. */
export class ActiveOperations {
  readonly #running = new Map<string, Entry>();

  add(operation: ActiveOperation): void {
    const id = idOf(operation.context);
    const now = { startedAt: Date.now(), lastProgress: performance.now(), isReported: false };
    if (id) this.#running.set(id, { ...operation, ...now });
  }

  remove(context: Context): void {
    const id = idOf(context);
    if (id) this.#running.delete(id);
  }

  /** Whoever goes on keeps those alive that wait for it. */
  progress(context: Context): void {
    let at: Context | undefined = context;
    for (let step = 0; step < maxAncestors; step++) {
      const entry = this.#running.get(idOf(at) ?? "");
      if (!entry) return;
      entry.lastProgress = performance.now();
      entry.isReported = false;
      at = entry.parent;
    }
  }

  describe() {
    const now = performance.now();
    return [...this.#running].map(([spanId, { name, startedAt, lastProgress, isReported }]) => ({
      spanId,
      name,
      startedAt,
      idleMs: now - lastProgress,
      stalled: isReported,
    }));
  }

  interruptAll(): void {
    for (const { interrupt } of [...this.#running.values()]) interrupt();
    this.#running.clear();
  }

  /** Tells once of each operation that is silent for a minute, until the function that comes back. */
  watch(onStall: (operation: ActiveOperation, idleMs: number) => void): () => void {
    const timer = setInterval(() => {
      for (const entry of this.#running.values()) {
        const idleMs = performance.now() - entry.lastProgress;
        if (entry.isWatched === false || entry.isReported || idleMs < stuckAfterMs) continue;
        entry.isReported = true;
        onStall(entry, idleMs);
      }
    }, checkEveryMs);
    // The desktop host must be able to end; pages have no such thing.
    if (typeof timer === "object") timer.unref();
    return () => clearInterval(timer);
  }
}
