import { noteRead } from "./reading";
import { Source } from "./source";

export type Unsubscribe = () => void;

/** Something whose current value can be read and whose changes can be heard. */
export interface Readable<T> {
  get(): T;
  listen(listener: () => void): Unsubscribe;
}

/** One observable value. Writing the identical value wakes nobody. */
export class ValueStore<T> extends Source implements Readable<T> {
  readonly #listeners = new Set<(value: T) => void>();
  #value: T;

  constructor(initial: T) {
    super();
    this.#value = initial;
  }

  get(): T {
    noteRead(this);
    return this.#value;
  }

  set(value: T): void {
    if (Object.is(value, this.#value)) return;
    this.#value = value;
    this.noteChange();
    for (const listener of [...this.#listeners]) listener(value);
  }

  get isObserved(): boolean {
    return this.observers !== undefined || this.#listeners.size > 0;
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
}
