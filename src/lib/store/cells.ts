import { isReadNoted, noteRead } from "./reading";
import { Source } from "./source";

/** The place of one row. */
class Cell<Row> extends Source {
  #row: Row;

  constructor(row: Row) {
    super();
    this.#row = row;
  }

  get row(): Row {
    return this.#row;
  }

  read(): Row {
    noteRead(this);
    return this.#row;
  }

  set(row: Row): void {
    this.#row = row;
    this.noteChange();
  }
}

/** A power of two. */
const GAPS = 4096;

/** Where a missing row is missed: by the last letters of its key, which differ in ids. */
function gapOf(key: string): number {
  const end = key.length;
  const letters = key.charCodeAt(end - 1) + 31 * key.charCodeAt(end - 2);
  return (letters + 961 * key.charCodeAt(end - 3)) & (GAPS - 1);
}

/**
 * The rows of a table by key, in the order in which they came. Each knows the computations that read
 * it. Most chats have no draft, no settings and no call, and a place for each that is missed would
 * cost as much as the rows: keys share one, and whoever missed another of them looks again in vain.
 */
export class Cells<Row> {
  readonly #byKey = new Map<string, Cell<Row | undefined>>();
  #gaps: Cell<undefined>[] | undefined;

  get size(): number {
    return this.#byKey.size;
  }

  /** Reads a row for the computation that is running, if there is one. */
  read(key: string): Row | undefined {
    const cell = this.#byKey.get(key);
    if (cell !== undefined) return cell.read();
    if (isReadNoted()) this.#missed(key).read();
    return undefined;
  }

  keys(): IterableIterator<string> {
    return this.#byKey.keys();
  }

  *values(): Generator<Row> {
    for (const { row } of this.#byKey.values()) yield row as Row;
  }

  *entries(): Generator<[string, Row]> {
    for (const [key, { row }] of this.#byKey) yield [key, row as Row];
  }

  /** False when the same row stands there already. */
  set(key: string, row: Row): boolean {
    const cell = this.#byKey.get(key);
    if (cell === undefined) {
      this.#byKey.set(key, new Cell<Row | undefined>(row));
      this.#gaps?.[gapOf(key)]?.set(undefined);
    } else if (Object.is(cell.row, row)) return false;
    else cell.set(row);
    return true;
  }

  /** False when there was none. */
  delete(key: string): boolean {
    const cell = this.#byKey.get(key);
    this.#byKey.delete(key);
    cell?.set(undefined);
    return cell !== undefined;
  }

  clear(): void {
    for (const key of [...this.#byKey.keys()]) this.delete(key);
  }

  #missed(key: string): Cell<undefined> {
    this.#gaps ??= new Array(GAPS);
    const place = gapOf(key);
    const gap = this.#gaps[place] ?? new Cell(undefined);
    this.#gaps[place] = gap;
    return gap;
  }
}
