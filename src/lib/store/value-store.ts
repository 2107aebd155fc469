import { noteChange, noteRead, type Observer, type Source } from "./reading";

export type Unsubscribe = () => void;

/** Something whose current value can be read and whose changes can be heard. */
export interface Readable<T> {
  get(): T;
  listen(listener: () => void): Unsubscribe;
}

/** One observable value. Writing the identical value wakes nobody. */
export class ValueStore<T> implements Readable<T>, Source {
  readonly #listeners = new Set<(value: T) => void>();
  readonly #observers = new Set<Observer>();
  #value: T;

  constructor(initial: T) {
    this.#value = initial;
  }

  get(): T {
    noteRead(this, undefined, this.#value);
    return this.#value;
  }

  peek(): T {
    return this.#value;
  }

  set(value: T): void {
    if (Object.is(value, this.#value)) return;
    this.#value = value;
    noteChange();
    for (const observer of this.#observers) observer.mark();
    for (const listener of [...this.#listeners]) listener(value);
  }

  get isObserved(): boolean {
    return this.#listeners.size + this.#observers.size > 0;
  }

  /** Calls the listener after every change. */
  listen(listener: (value: T) => void): Unsubscribe {
    // A wrapper of its own, so that one function may listen twice.
    const entry = (value: T) => listener(value);
    this.#listeners.add(entry);
    return () => this.#listeners.delete(entry);
  }

  /** Calls the listener at once and after every change. */
  subscribe(listener: (value: T) => void): Unsubscribe {
    listener(this.#value);
    return this.listen(listener);
  }

  watch(_key: undefined, observer: Observer): void {
    this.#observers.add(observer);
  }

  unwatch(_key: undefined, observer: Observer): void {
    this.#observers.delete(observer);
  }
}
