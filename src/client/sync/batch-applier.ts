import type { SyncClock } from "./clock";

const SLICE_MS = 8;
const LEAST_PAUSE_MS = 16;
const FULL_AT = 512;

export type ApplierHandlers<Item> = {
  /** A promise ends the slice: what follows waits for it. */
  apply(item: Item): void | Promise<void>;
  /** Runs after every slice. */
  settle(): Promise<void>;
  /** Called once, with what `apply` or `settle` threw; nothing is applied afterwards. */
  fail(error: unknown): void;
};

/** A place between the items, where somebody waits for those before it. */
class Mark {
  constructor(readonly reach: () => void) {}
}

/**
 * Applies what arrives in short slices, so that a long catch-up never holds up input or drawing:
 * idle → running: an item is pushed
 * running → idle: everything is applied
 * any → closed: closed from outside, or by a failure
 */
export class BatchApplier<Item> {
  readonly #handlers: ApplierHandlers<Item>;
  readonly #clock: SyncClock;
  #queue: (Item | Mark)[] = [];
  #waiters: (() => void)[] = [];
  #isRunning = false;
  #isClosed = false;

  constructor(handlers: ApplierHandlers<Item>, clock: SyncClock) {
    this.#handlers = handlers;
    this.#clock = clock;
  }

  get isEmpty(): boolean {
    return this.#queue.length === 0;
  }

  /** Gives a promise when too much waits already: read on only when it resolves. */
  push(item: Item): Promise<void> | undefined {
    if (this.#isClosed) return undefined;
    this.#queue.push(item);
    if (!this.#isRunning) {
      this.#isRunning = true;
      this.#clock.defer(() => void this.#run(), 0);
    }
    if (this.#queue.length < FULL_AT) return undefined;
    return new Promise((resolve) => this.#waiters.push(resolve));
  }

  /**
   * Resolves when everything pushed so far is applied and nothing that comes later, or when nothing
   * will be any more.
   */
  caughtUp(): Promise<void> {
    if (!this.#isRunning || this.#isClosed) return Promise.resolve();
    return new Promise((resolve) => this.#queue.push(new Mark(resolve)));
  }

  close(): void {
    this.#isClosed = true;
    for (const item of this.#queue.splice(0)) if (item instanceof Mark) item.reach();
    this.#releaseWaiters();
  }

  async #run(): Promise<void> {
    try {
      while (!this.isEmpty) {
        const startedAt = this.#clock.now();
        await this.#applySlice(startedAt);
        if (this.#isClosed) break;
        await this.#handlers.settle();
        if (this.#queue.length < FULL_AT) this.#releaseWaiters();
        if (!this.isEmpty) await this.#rest(startedAt);
      }
    } catch (error) {
      this.close();
      this.#handlers.fail(error);
    }
    this.#isRunning = false;
  }

  async #applySlice(startedAt: number): Promise<void> {
    while (!this.isEmpty) {
      const item = this.#queue.shift() as Item | Mark;
      // Whoever waited here goes on during the pause behind the slice.
      if (item instanceof Mark) return item.reach();
      const waiting = this.#handlers.apply(item);
      if (waiting) {
        await waiting;
        return;
      }
      if (this.#clock.now() - startedAt >= SLICE_MS) return;
    }
  }

  /** As long as the work before it took, while somebody looks. */
  async #rest(startedAt: number): Promise<void> {
    await this.#pause(0);
    if (this.#clock.hidden()) return;
    await this.#pause(Math.max(LEAST_PAUSE_MS, this.#clock.now() - startedAt));
  }

  #pause(ms: number): Promise<void> {
    return new Promise((resolve) => this.#clock.defer(resolve, ms));
  }

  #releaseWaiters(): void {
    for (const resolve of this.#waiters.splice(0)) resolve();
  }
}
