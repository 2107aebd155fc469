import { addObserver, markAll, type Observer, type Observers, removeObserver } from "./observers";
import { nextChange } from "./reading";

/**
 * What computations read: a row of a table, a whole table, a value. It knows when it changed last, so
 * that nobody has to remember what it held, and who has to be told.
 */
export abstract class Source {
  // Set in the constructor: as fields of a class with many heirs they would cost more than a row.
  declare protected observers: Observers;
  declare protected lastChange: number;

  constructor() {
    this.observers = undefined;
    this.lastChange = 0;
  }

  /** The number of its last change; every write of any store has a higher one than those before. */
  changedAt(): number {
    return this.lastChange;
  }

  /** Has the observer marked at each change, before anybody can read the new value. */
  watch(observer: Observer): void {
    this.observers = addObserver(this.observers, observer);
  }

  unwatch(observer: Observer): void {
    this.observers = removeObserver(this.observers, observer);
  }

  protected noteChange(): void {
    this.lastChange = nextChange();
    markAll(this.observers);
  }
}
