import { markAll, type Observer } from "./observers";
import { lastChange, lastChangeByNow, noteRead, type Reader, tellReader } from "./reading";
import { Source } from "./source";
import type { Readable, Unsubscribe } from "./value-store";

/** An error is a result too: whoever looks meets it. */
class Failure {
  readonly error: unknown;

  constructor(error: unknown) {
    this.error = error;
  }
}

/** One that fails keeps nobody else from hearing; its error comes out as any that nobody caught. */
function callEach(listeners: Iterable<() => void>): void {
  for (const listener of listeners) {
    try {
      listener();
    } catch (error) {
      setTimeout(() => {
        throw error;
      });
    }
  }
}

/** Who has to look again, once the turn of the event loop that brings changes is over. */
let waiting: Set<Derived<unknown>> | null = null;

function wakeAfterTurn(derived: Derived<unknown>): void {
  if (waiting === null) {
    waiting = new Set();
    const wakeAll = () => {
      clearTimeout(timer);
      if (frame !== undefined) cancelAnimationFrame(frame);
      const woken = waiting;
      waiting = null;
      for (const one of woken ?? []) one.wake();
    };
    const timer = setTimeout(wakeAll);
    // The next picture may come sooner, and would show half of what has changed.
    const frame = globalThis.requestAnimationFrame?.(wakeAll);
  }
  waiting.add(derived);
}

/**
 * A value worked out from stores and from other derived values. It is computed when somebody looks,
 * at most once per change, and only a change of what it read counts: a single row of a table, if it
 * read no more. While the result is equal the old one stays. Listeners are called once after the
 * turn of the event loop that brought the changes; who looks earlier sees the new value.
 */
export class Derived<T> extends Source implements Readable<T>, Observer, Reader {
  readonly #compute: (key: string) => T;
  readonly #isEqual: (before: T, now: T) => boolean;
  readonly #key: string;
  #listeners: Set<() => void> | undefined;
  /** What the last computation read, in that order. While somebody watches, all of it is watched. */
  #sources: Source[] = [];
  /** How many of them the running computation has read again. */
  #readAgain = 0;
  /** Up to which change the result is right; -1 before there is one. */
  #checkedAt = -1;
  #isStale = true;
  #result: T | Failure = undefined as T;
  /** The last change that the listeners know of. */
  #toldOf = 0;

  /** Many that differ only in the key share a function. */
  constructor(
    compute: (key: string) => T,
    isEqual: (before: T, now: T) => boolean = Object.is,
    key = "",
  ) {
    super();
    this.#compute = compute;
    this.#isEqual = isEqual;
    this.#key = key;
  }

  /** The same object for as long as the value is equal. */
  get(): T {
    // Before it computes, so that it watches what it reads at once.
    noteRead(this);
    const result = this.#look();
    if (result instanceof Failure) throw result.error;
    return result;
  }

  override changedAt(): number {
    this.#look();
    return this.lastChange;
  }

  /** Called after a change, when the value differs from what the listener could see before. */
  listen(listener: () => void): Unsubscribe {
    const [wasObserved, wasHeard] = [this.#isObserved, this.#isHeard];
    const entry = () => listener();
    this.#listeners = (this.#listeners ?? new Set()).add(entry);
    if (!wasObserved) this.#begin();
    // Worked out now if it has to be: what is out of date already is never marked again.
    if (!wasHeard) this.#toldOf = this.changedAt();
    return () => {
      if (this.#listeners?.delete(entry)) this.#endIfAlone();
    };
  }

  override watch(observer: Observer): void {
    const wasObserved = this.#isObserved;
    super.watch(observer);
    if (!wasObserved) this.#begin();
  }

  override unwatch(observer: Observer): void {
    if (this.observers === undefined) return;
    super.unwatch(observer);
    this.#endIfAlone();
  }

  mark(): void {
    if (this.#isStale) return;
    this.#isStale = true;
    markAll(this.observers);
    if (this.#isHeard) wakeAfterTurn(this as Derived<unknown>);
  }

  wake(): void {
    if (!this.#listeners?.size) return;
    const changedAt = this.changedAt();
    if (changedAt === this.#toldOf) return;
    this.#toldOf = changedAt;
    callEach([...this.#listeners]);
  }

  /** Called by the running computation. */
  reads(source: Source): void {
    const place = this.#readAgain++;
    if (place < this.#sources.length) {
      // Mostly the same things are read again, in the same order.
      if (this.#sources[place] === source) return;
      this.#sources = this.#sources.slice(0, place);
    }
    this.#sources.push(source);
    if (this.#isObserved) source.watch(this);
  }

  get #isObserved(): boolean {
    return this.observers !== undefined || this.#isHeard;
  }

  get #isHeard(): boolean {
    return this.#listeners !== undefined && this.#listeners.size > 0;
  }

  /** Somebody watches now: from here on changes are reported. */
  #begin(): void {
    this.#isStale = false;
    if (this.#isOutdated()) {
      this.#sources = [];
      this.#work();
    } else for (const source of this.#sources) source.watch(this);
  }

  #endIfAlone(): void {
    if (this.#isObserved) return;
    for (const source of this.#sources) source.unwatch(this);
  }

  #look(): T | Failure {
    if (this.#isObserved ? this.#isStale : this.#checkedAt !== lastChangeByNow()) {
      this.#isStale = false;
      const now = lastChange();
      if (this.#isOutdated()) this.#work();
      else this.#checkedAt = now;
    }
    return this.#result;
  }

  #isOutdated(): boolean {
    if (this.#checkedAt === -1) return true;
    for (const source of this.#sources) if (source.changedAt() > this.#checkedAt) return true;
    return false;
  }

  /** Computes, and keeps the old result if the new one says the same. */
  #work(): void {
    const [before, last, isFirst] = [this.#sources, this.#result, this.#checkedAt === -1];
    this.#readAgain = 0;
    this.#checkedAt = lastChange();
    const result = this.#computed();
    if (this.#readAgain < this.#sources.length) {
      this.#sources = this.#sources.slice(0, this.#readAgain);
    }
    if (isFirst || !this.#isSame(last, result)) {
      this.#result = result;
      this.lastChange = this.#checkedAt;
    }
    if (this.#sources === before || !this.#isObserved) return;
    const still = new Set(this.#sources);
    for (const source of before) if (!still.has(source)) source.unwatch(this);
  }

  #computed(): T | Failure {
    const outer = tellReader(this);
    try {
      return this.#compute(this.#key);
    } catch (error) {
      return new Failure(error);
    } finally {
      tellReader(outer);
    }
  }

  #isSame(before: T | Failure, now: T | Failure): boolean {
    return !(before instanceof Failure) && !(now instanceof Failure) && this.#isEqual(before, now);
  }
}

/** A value that follows whatever `compute` reads. */
export const derived = <T>(
  compute: () => T,
  isEqual?: (before: T, now: T) => boolean,
): Derived<T> => new Derived(compute, isEqual);
