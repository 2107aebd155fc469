/*
 * Imitates the browser's lock manager: a name has one holder at most, and further requests wait in
 * line. All tabs share the two lists, while `of` gives each a view under its own client id. A
 * request is queued first and granted once the name is free, which happens when a callback
 * returns, a holder is robbed, or its tab is killed.
 */
import type { NamedLocks } from "../lock-elector";

type LockRequest = {
  clientId: string;
  name: string;
  callback(): unknown;
  resolve(result: unknown): void;
  reject(error: unknown): void;
};

/** Named locks as browsers have them, for tabs that live in one test. */
export class FakeLocks {
  #held: LockRequest[] = [];
  #waiting: LockRequest[] = [];

  /** The locks as one tab sees them. */
  of(clientId: string): NamedLocks {
    const request = (name: string, options: LockOptions, callback: () => unknown) =>
      new Promise((resolve, reject) => {
        const asked = { clientId, name, callback, resolve, reject };
        // Abort ends only a request that still waits; a lock already held is unaffected.
        options.signal?.addEventListener("abort", () => this.#withdraw(asked));
        if (options.steal) this.#rob(name);
        // The thief goes to the front, so that the grant below picks it before those who waited
        // longer.
        if (options.steal) this.#waiting.unshift(asked);
        else this.#waiting.push(asked);
        void this.#grant(name);
      });
    const query = async () => ({
      held: this.#held.map(({ clientId, name }) => ({ clientId, name })),
    });
    return { request, query } as NamedLocks;
  }

  /** The tab is gone, and nothing of it runs any more. */
  kill(clientId: string): void {
    // The names are noted before the locks vanish, to pass them on afterwards. The dead tab's
    // promises never settle.
    const names = this.#held.filter((lock) => lock.clientId === clientId).map(({ name }) => name);
    this.#held = this.#held.filter((lock) => lock.clientId !== clientId);
    this.#waiting = this.#waiting.filter((lock) => lock.clientId !== clientId);
    for (const name of names) void this.#grant(name);
  }

  async #grant(name: string): Promise<void> {
    const next = this.#waiting.find((lock) => lock.name === name);
    if (!next || this.#held.some((lock) => lock.name === name)) return;
    this.#waiting = this.#waiting.filter((lock) => lock !== next);
    // Taken before the first await, so that a second grant meanwhile finds the name held.
    this.#held.push(next);
    await Promise.resolve();
    const result = await next.callback();
    // A robbed or killed holder's callback may still finish; its result no longer counts, and the
    // name may have a new holder.
    if (!this.#held.includes(next)) return;
    this.#held = this.#held.filter((lock) => lock !== next);
    next.resolve(result);
    void this.#grant(name);
  }

  #rob(name: string): void {
    const robbed = this.#held.find((lock) => lock.name === name);
    this.#held = this.#held.filter((lock) => lock !== robbed);
    robbed?.reject(new DOMException("stolen", "AbortError"));
  }

  #withdraw(asked: LockRequest): void {
    if (!this.#waiting.includes(asked)) return;
    this.#waiting = this.#waiting.filter((lock) => lock !== asked);
    asked.reject(new DOMException("withdrawn", "AbortError"));
  }
}
