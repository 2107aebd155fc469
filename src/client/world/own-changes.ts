import { TableStore } from "@/lib/store/table-store";

/** What the user made of a row; undefined stands for no row. */
export type OwnChange<Row> = (row: Row | undefined) => Row | undefined;

/** Where the rows lie that screens show. */
export type ShownRows<Row> = {
  read(key: string): Row | undefined;
  write(key: string, row: Row | undefined): void;
};

type Held<Row> = {
  change: OwnChange<Row>;
  ending?: ReturnType<typeof setTimeout>;
};

/** What the service says of a row. */
export type Word<Row> = { row: Row | undefined };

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
  /**
   * What the service last said of the changed rows, which shows when the change has ended. The tabs
   * copy it with the rows: no event says it again to the next master.
   */
  readonly words = new TableStore<Word<Row>>();
  readonly #rows: ShownRows<Row>;
  readonly #held = new Map<string, Held<Row>>();

  constructor(rows: ShownRows<Row>) {
    this.#rows = rows;
  }

  make(key: string, change: OwnChange<Row>): void {
    clearTimeout(this.#held.get(key)?.ending);
    const row = this.wordOf(key);
    this.words.setKey(key, { row });
    this.#held.set(key, { change });
    this.#rows.write(key, change(row));
  }

  /** All events and states of the service go through here. */
  hear(key: string, row: Row | undefined): void {
    const held = this.#held.get(key);
    if (held) this.words.setKey(key, { row });
    this.#rows.write(key, held ? held.change(row) : row);
  }

  /** The row as the service knows it. */
  wordOf(key: string): Row | undefined {
    const word = this.words.get(key);
    return word ? word.row : this.#rows.read(key);
  }

  /** An event tells only what is added to the row: it is to what the user made of it, too. */
  amend(key: string, amend: OwnChange<Row>): void {
    if (this.#held.has(key)) this.words.setKey(key, { row: amend(this.wordOf(key)) });
    this.#rows.write(key, amend(this.#rows.read(key)));
  }

  /** The rows are gone, not what the user did. */
  hearNothing(): void {
    for (const key of this.#held.keys()) this.hear(key, undefined);
  }

  /**
   * The answer to a request. Once the row is gone, or another tab has taken over, it comes too late.
   */
  hearAnswer(key: string, row: Row | undefined): void {
    if (this.#held.has(key)) this.hear(key, row);
  }

  settle(key: string, isTaken: boolean): void {
    const held = this.#held.get(key);
    if (!held) return;
    if (isTaken) held.ending = setTimeout(() => this.#end(key), LATE_EVENTS_MS);
    else this.#end(key);
  }

  /**
   * This tab is the master now, and shows the changes of the last one. They end as those that are taken,
   * or with the first word that comes: those that aren't taken are made again.
   */
  takeOver(): void {
    for (const key of this.words.keys()) {
      if (this.#held.has(key)) continue;
      this.#held.set(key, { change: (row) => row });
      this.settle(key, true);
    }
  }

  /** The row is gone for good. */
  forget(key: string): void {
    this.#drop(key);
    this.words.delKey(key);
  }

  /** Another tab shows the changes from now on. */
  forgetAll(): void {
    for (const key of [...this.#held.keys()]) this.#drop(key);
  }

  #drop(key: string): void {
    clearTimeout(this.#held.get(key)?.ending);
    this.#held.delete(key);
  }

  #end(key: string): void {
    const row = this.wordOf(key);
    this.#held.delete(key);
    this.words.delKey(key);
    this.#rows.write(key, row);
  }
}
