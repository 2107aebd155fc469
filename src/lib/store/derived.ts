import { addObserver, markAll, type Observers, removeObserver } from "./observers";
import {
  changeCount,
  collectReads,
  noteRead,
  type Observer,
  type Read,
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
  #reads: readonly Read[] | null = null;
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
    const result = this.peek();
    noteRead(this, undefined, result);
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
    this.#begin();
    if (!this.#isHeard) this.#told = this.#result;
    const entry = () => listener();
    this.#listeners = (this.#listeners ?? new Set()).add(entry);
    return () => {
      if (this.#listeners?.delete(entry)) this.#endIfAlone();
    };
  }

  watch(_key: undefined, observer: Observer): void {
    this.#begin();
    this.#observers = addObserver(this.#observers, observer);
  }

  unwatch(_key: undefined, observer: Observer): void {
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

  #begin(): void {
    if (this.#isObserved) return;
    this.#refresh();
    this.#follow(this.#reads);
  }

  #endIfAlone(): void {
    if (!this.#isObserved) this.#unfollow(this.#reads);
  }

  #follow(reads: readonly Read[] | null): void {
    for (const { source, key } of reads ?? []) source.watch(key, this);
  }

  #unfollow(reads: readonly Read[] | null): void {
    for (const { source, key } of reads ?? []) source.unwatch(key, this);
  }

  #refresh(): void {
    const [before, now] = [this.#reads, changeCount()];
    if (before && this.#checkedAt === now) return;
    this.#checkedAt = now;
    this.#isStale = false;
    if (before?.every(({ source, key, value }) => Object.is(source.peek(key), value))) return;
    const reads: Read[] = [];
    try {
      const value = collectReads(reads, this.#compute);
      const last = this.#result;
      const isSame = before && "value" in last && this.#isEqual(last.value, value);
      if (!isSame) this.#result = { value };
    } catch (error) {
      this.#result = { error };
    }
    this.#reads = reads;
    if (!this.#isObserved || areSameSources(before, reads)) return;
    // The new ones first: what is read again must not lose its last observer in between.
    this.#follow(reads);
    this.#unfollow(before?.filter(isNotIn(reads)) ?? null);
  }
}

/** Mostly the same things are read again, in the same order. */
const areSameSources = (before: readonly Read[] | null, now: readonly Read[]): boolean =>
  before?.length === now.length &&
  now.every(({ source, key }, index) => {
    const old = before[index];
    return old?.source === source && old.key === key;
  });

function isNotIn(reads: readonly Read[]): (read: Read) => boolean {
  const keysBySource = new Map<Source, Set<string | undefined>>();
  for (const { source, key } of reads) {
    const keys = keysBySource.get(source);
    if (keys) keys.add(key);
    else keysBySource.set(source, new Set([key]));
  }
  return ({ source, key }) => !keysBySource.get(source)?.has(key);
}

/** A value that follows whatever `compute` reads. */
export const derived = <T>(
  compute: () => T,
  isEqual?: (before: T, now: T) => boolean,
): Derived<T> => new Derived(compute, isEqual);
