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

/**
 * Applies what arrives in short slices, so that a long catch-up never holds up input or drawing:
 * idle → running: an item is pushed
 * running → idle: everything is applied
 * any → closed: closed from outside, or by a failure
 */
export class BatchApplier<Item> {
  readonly #handlers: ApplierHandlers<Item>;
  readonly #clock: SyncClock;
  #queue: Item[] = [];
  #waiters: (() => void)[] = [];
  #idleWaiters: (() => void)[] = [];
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

  /** Resolves when everything is applied, or when nothing will be any more. */
  whenIdle(): Promise<void> {
    if (!this.#isRunning || this.#isClosed) return Promise.resolve();
    return new Promise((resolve) => this.#idleWaiters.push(resolve));
  }

  close(): void {
    this.#isClosed = true;
    this.#queue = [];
    this.#releaseWaiters();
    this.#releaseIdleWaiters();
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
    this.#releaseIdleWaiters();
  }

  async #applySlice(startedAt: number): Promise<void> {
    while (!this.isEmpty) {
      const waiting = this.#handlers.apply(this.#queue.shift() as Item);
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

  #releaseIdleWaiters(): void {
    for (const resolve of this.#idleWaiters.splice(0)) resolve();
  }
}
