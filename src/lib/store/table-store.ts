import { Cells } from "./cells";
import { noteRead } from "./reading";
import { Source } from "./source";
import type { Unsubscribe } from "./value-store";

/** Called with the key that changed; without one the whole table may have changed. */
export type TableListener = (key?: string) => void;

/**
 * An observable map from text keys to immutable rows. A write touches one entry and wakes only the
 * listeners of its key and those of the table; `byId` copies, and only when somebody asks. A derived
 * value that reads a row follows that row; one that walks the table follows all of it.
 */
export class TableStore<Row> extends Source {
  readonly #rows = new Cells<Row>();
  readonly #listeners = new Set<TableListener>();
  readonly #keyListeners = new Map<string, Set<() => void>>();
  #snapshot: ReadonlyMap<string, Row> | null = null;

  constructor(initial?: Iterable<readonly [string, Row]>) {
    super();
    for (const [key, row] of initial ?? []) this.#rows.set(key, row);
  }

  get(key: string): Row | undefined {
    return this.#rows.read(key);
  }

  /** A copy of the table that later writes don't touch. */
  byId(): ReadonlyMap<string, Row> {
    noteRead(this);
    this.#snapshot ??= new Map(this.#rows.entries());
    return this.#snapshot;
  }

  get size(): number {
    noteRead(this);
    return this.#rows.size;
  }

  has(key: string): boolean {
    return this.#rows.read(key) !== undefined;
  }

  /** The three iterators show the live table: don't write to it while walking. */
  keys(): IterableIterator<string> {
    noteRead(this);
    return this.#rows.keys();
  }

  values(): IterableIterator<Row> {
    noteRead(this);
    return this.#rows.values();
  }

  entries(): IterableIterator<[string, Row]> {
    noteRead(this);
    return this.#rows.entries();
  }

  setKey(key: string, row: Row): void {
    if (this.#rows.set(key, row)) this.#changed(key);
  }

  delKey(key: string): void {
    if (this.#rows.delete(key)) this.#changed(key);
  }

  clear(): void {
    this.#rows.clear();
    this.#changed();
  }

  /** Merges rows over the current ones in a single write. */
  hydrate(rows: Iterable<readonly [string, Row]>): void {
    for (const [key, row] of rows) this.#rows.set(key, row);
    this.#changed();
  }

  listen(listener: TableListener): Unsubscribe {
    const entry: TableListener = (key) => listener(key);
    this.#listeners.add(entry);
    return () => this.#listeners.delete(entry);
  }

  /** Calls the listener when this key's row may have changed. */
  listenKey(key: string, listener: () => void): Unsubscribe {
    const entry = () => listener();
    const entries = this.#keyListeners.get(key) ?? new Set();
    this.#keyListeners.set(key, entries.add(entry));
    return () => {
      entries.delete(entry);
      if (entries.size === 0 && this.#keyListeners.get(key) === entries) {
        this.#keyListeners.delete(key);
      }
    };
  }

  /** Calls the listener with the table at once and after every change. */
  subscribe(listener: (table: this, key?: string) => void): Unsubscribe {
    listener(this);
    return this.listen((key) => listener(this, key));
  }

  #changed(key?: string): void {
    this.#snapshot = null;
    this.noteChange();
    for (const entries of touched(this.#keyListeners, key)) {
      for (const listener of [...entries]) listener();
    }
    for (const listener of [...this.#listeners]) listener(key);
  }
}

/** What stands under the key, or everything. */
function touched<Entry>(byKey: ReadonlyMap<string, Entry>, key: string | undefined): Entry[] {
  if (key === undefined) return [...byKey.values()];
  const entry = byKey.get(key);
  return entry === undefined ? [] : [entry];
}
