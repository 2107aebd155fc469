/** What the user made of a row; undefined stands for no row. */
export type OwnChange<Row> = (row: Row | undefined) => Row | undefined;

/** Where the rows lie that screens show. */
export type ShownRows<Row> = {
  read(key: string): Row | undefined;
  write(key: string, row: Row | undefined): void;
};

type Held<Row> = {
  change: OwnChange<Row>;
  /** What the service last said, which shows when the change has ended. */
  word: Row | undefined;
  ending?: ReturnType<typeof setTimeout>;
};

/** By then the events of the user's earlier changes have arrived too. */
const LATE_EVENTS_MS = 2000;

/**
 * Keeps on screen what the user changed last, whatever the service says of the row meanwhile.
 *
 * made → taken: the service has the change, but events from before it may still be on their way
 * taken → ended: they have arrived, and the service's latest word shows
 * made → ended: the service refuses the change
 * taken → made: the user changes the row again
 */
export class OwnChanges<Row> {
  readonly #rows: ShownRows<Row>;
  readonly #held = new Map<string, Held<Row>>();

  constructor(rows: ShownRows<Row>) {
    this.#rows = rows;
  }

  make(key: string, change: OwnChange<Row>): void {
    const held = this.#held.get(key);
    clearTimeout(held?.ending);
    const word = held ? held.word : this.#rows.read(key);
    this.#held.set(key, { change, word });
    this.#rows.write(key, change(word));
  }

  /** All events and states of the service go through here. */
  hear(key: string, word: Row | undefined): void {
    const held = this.#held.get(key);
    if (held) held.word = word;
    this.#rows.write(key, held ? held.change(word) : word);
  }

  /** The rows are gone, not what the user did. */
  hearNothing(): void {
    for (const key of this.#held.keys()) this.hear(key, undefined);
  }

  /**
   * The answer to a request. Once the row is gone, or another tab has taken over, it comes too late.
   */
  hearAnswer(key: string, word: Row | undefined): void {
    if (this.#held.has(key)) this.hear(key, word);
  }

  settle(key: string, isTaken: boolean): void {
    const held = this.#held.get(key);
    if (!held) return;
    const end = () => {
      this.#held.delete(key);
      this.#rows.write(key, held.word);
    };
    if (isTaken) held.ending = setTimeout(end, LATE_EVENTS_MS);
    else end();
  }

  /** From now on every word shows as it comes. */
  forget(key: string): void {
    clearTimeout(this.#held.get(key)?.ending);
    this.#held.delete(key);
  }

  forgetAll(): void {
    for (const key of [...this.#held.keys()]) this.forget(key);
  }
}
