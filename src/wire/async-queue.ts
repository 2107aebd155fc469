/**
 * Hands values from a producer to asynchronous readers in order, storing whichever side comes
 * early. Values and waiters are never both stored: `push` serves a waiter first, and `pull` waits
 * only when no value is left. The first `end` or `fail` settles all waiters, and later calls
 * change nothing.
 */
type Waiter<T> = {
  resolve: (result: IteratorResult<T, undefined>) => void;
  reject: (error: unknown) => void;
};

/** A queue whose readers wait. What was queued is read before the end or the error. */
export class AsyncQueue<T> {
  readonly #values: T[] = [];
  readonly #waiters: Waiter<T>[] = [];
  #end: { error?: unknown } | null = null;

  push(value: T): void {
    if (this.#end) return;
    const waiter = this.#waiters.shift();
    if (waiter) waiter.resolve({ done: false, value });
    else this.#values.push(value);
  }

  end(): void {
    if (this.#end) return;
    this.#end = {};
    for (const waiter of this.#waiters.splice(0)) waiter.resolve({ done: true, value: undefined });
  }

  fail(error: unknown): void {
    if (this.#end) return;
    this.#end = { error };
    for (const waiter of this.#waiters.splice(0)) waiter.reject(error);
  }

  pull(): Promise<IteratorResult<T, undefined>> {
    if (this.#values.length > 0) {
      return Promise.resolve({ done: false, value: this.#values.shift() as T });
    }
    if (!this.#end)
      return new Promise((resolve, reject) => this.#waiters.push({ resolve, reject }));
    // Tests for the key, not its value, so `fail(undefined)` still rejects.
    if ("error" in this.#end) return Promise.reject(this.#end.error);
    return Promise.resolve({ done: true, value: undefined });
  }
}
