import { addObserver, markAll, type Observer, type Observers, removeObserver } from "./observers";
import {
  changeCount,
  collectReads,
  noteRead,
  type Reads,
  readFollower,
  type Source,
} from "./reading";
import type { Readable, Unsubscribe } from "./value-store";

/** An error is a result too: whoever looks meets it. */
type Result<T> = { readonly value: T; readonly error?: never } | { readonly error: unknown };

/** Who has to look again, once the turn of the event loop that brings changes is over. */
let waiting: Set<Derived<unknown>> | null = null;

function wakeAfterTurn(derived: Derived<unknown>): void {
  if (waiting === null) {
    waiting = new Set();
    setTimeout(() => {
      const woken = waiting;
      waiting = null;
      for (const one of woken ?? []) one.wake();
    });
  }
  waiting.add(derived);
}

/**
 * A value worked out from stores and from other derived values. It is computed when somebody looks,
 * at most once per change, and only a change of what it read counts: a single row of a table, if it
 * read no more. While the result is equal the old one stays. Listeners are called once after the
 * turn of the event loop that brought the changes; who looks earlier sees the new value.
 */
export class Derived<T> implements Readable<T>, Source, Observer {
  readonly #compute: () => T;
  readonly #isEqual: (before: T, now: T) => boolean;
  #listeners: Set<() => void> | undefined;
  #observers: Observers;
  #reads: Reads | null = null;
  /** Without listeners nobody reports changes: this is how far all stores were looked through. */
  #checkedAt = -1;
  #isStale = true;
  #result: Result<T> = { value: undefined as T };
  /** What the listeners know. */
  #told: Result<T> | undefined;

  constructor(compute: () => T, isEqual: (before: T, now: T) => boolean = Object.is) {
    this.#compute = compute;
    this.#isEqual = isEqual;
  }

  get(): T {
    const follower = readFollower();
    // Before it computes, so that it follows what it reads at once.
    if (follower) this.watch(follower);
    const result = this.peek();
    noteRead(this, result);
    if ("value" in result) return result.value;
    throw result.error;
  }

  /** The same object for as long as the value is equal. */
  peek(): Result<T> {
    if (this.#isStale || !this.#isObserved) this.#refresh();
    return this.#result;
  }

  /** Called after a change, when the value differs from what the listener could see before. */
  listen(listener: () => void): Unsubscribe {
    const [wasObserved, wasHeard] = [this.#isObserved, this.#isHeard];
    const entry = () => listener();
    this.#listeners = (this.#listeners ?? new Set()).add(entry);
    if (!wasObserved) this.#begin();
    // Worked out now if it has to be: what is out of date already is never marked again.
    if (!wasHeard) this.#told = this.peek();
    return () => {
      if (this.#listeners?.delete(entry)) this.#endIfAlone();
    };
  }

  watch(observer: Observer): this {
    const wasObserved = this.#isObserved;
    this.#observers = addObserver(this.#observers, observer);
    if (!wasObserved) this.#begin();
    return this;
  }

  unwatch(observer: Observer): void {
    if (this.#observers === undefined) return;
    this.#observers = removeObserver(this.#observers, observer);
    this.#endIfAlone();
  }

  mark(): void {
    if (this.#isStale) return;
    this.#isStale = true;
    markAll(this.#observers);
    if (this.#isHeard) wakeAfterTurn(this as Derived<unknown>);
  }

  wake(): void {
    if (!this.#listeners?.size) return;
    const result = this.peek();
    if (result === this.#told) return;
    this.#told = result;
    for (const listener of [...this.#listeners]) listener();
  }

  get #isObserved(): boolean {
    return this.#observers !== undefined || this.#isHeard;
  }

  get #isHeard(): boolean {
    return this.#listeners !== undefined && this.#listeners.size > 0;
  }

  /** Somebody watches now: from here on changes are reported. */
  #begin(): void {
    const reads = this.#reads;
    this.#isStale = false;
    if (reads && !isOutdated(reads)) this.#follow(reads);
    else this.#work();
  }

  #endIfAlone(): void {
    if (this.#isObserved) return;
    for (const source of this.#reads?.sources ?? []) source.unwatch(this);
  }

  #refresh(): void {
    const reads = this.#reads;
    if (!this.#isObserved) {
      const now = changeCount();
      if (reads && this.#checkedAt === now) return;
      this.#checkedAt = now;
    }
    this.#isStale = false;
    if (!reads || isOutdated(reads)) this.#work();
  }

  /** Computes, and keeps the old result if the new one says the same. */
  #work(): void {
    const [before, follower] = [this.#reads, this.#isObserved ? this : null];
    const now: Reads = { sources: [], values: [] };
    try {
      const value = collectReads(now, follower, this.#compute);
      const last = this.#result;
      const isSame = before && "value" in last && this.#isEqual(last.value, value);
      if (!isSame) this.#result = { value };
    } catch (error) {
      this.#result = { error };
    }
    this.#reads = now;
    if (!follower || !before || areSameSources(before.sources, now.sources)) return;
    const still = new Set(now.sources);
    for (const source of before.sources) if (!still.has(source)) source.unwatch(this);
  }

  #follow({ sources }: Reads): void {
    for (let index = 0; index < sources.length; index++) {
      sources[index] = (sources[index] as Source).watch(this);
    }
  }
}

const isOutdated = ({ sources, values }: Reads): boolean =>
  sources.some((source, index) => !Object.is(source.peek(), values[index]));

/** Mostly the same things are read again, in the same order. */
const areSameSources = (before: readonly Source[], now: readonly Source[]): boolean =>
  before.length === now.length && now.every((source, index) => source === before[index]);

/** A value that follows whatever `compute` reads. */
export const derived = <T>(
  compute: () => T,
  isEqual?: (before: T, now: T) => boolean,
): Derived<T> => new Derived(compute, isEqual);
