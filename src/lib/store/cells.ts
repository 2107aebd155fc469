import { addObserver, markAll, type Observer, type Observers, removeObserver } from "./observers";
import { isReadNoted, noteRead, readFollower, type Source } from "./reading";

/**
 * The place of one row, or of one that somebody misses. It holds who watches it too, so that reading
 * and watching are a single look-up.
 */
class Cell<Row> implements Source {
  row: Row | undefined;
  observers: Observers;
  /** Else it only says that its key had no row when somebody read it. */
  isHeld = false;
  readonly key: string;
  readonly #cells: Cells<Row>;

  constructor(cells: Cells<Row>, key: string) {
    this.#cells = cells;
    this.key = key;
  }

  peek(): Row | undefined {
    return this.isHeld ? this.row : this.#cells.get(this.key);
  }

  watch(observer: Observer): Cell<Row> {
    const cell = this.isHeld ? this : this.#cells.hold(this);
    cell.observers = addObserver(cell.observers, observer);
    return cell;
  }

  unwatch(observer: Observer): void {
    this.observers = removeObserver(this.observers, observer);
    if (this.observers === undefined && this.row === undefined) this.#cells.letGo(this);
  }
}

/**
 * The rows of a table by key, in the order in which they came. Each knows the computations that read
 * it; a row is never undefined.
 */
export class Cells<Row> {
  /** Also those of missing rows that are watched. */
  readonly #byKey = new Map<string, Cell<Row>>();
  #rowCount = 0;

  get size(): number {
    return this.#rowCount;
  }

  /** Reads a row for the computation that is running, if there is one. */
  read(key: string): Row | undefined {
    let cell = this.#byKey.get(key);
    if (cell === undefined) {
      if (!isReadNoted()) return undefined;
      cell = new Cell(this, key);
    }
    const follower = readFollower();
    if (follower) {
      if (!cell.isHeld) this.#add(cell);
      cell.observers = addObserver(cell.observers, follower);
    }
    noteRead(cell, cell.row);
    return cell.row;
  }

  get(key: string): Row | undefined {
    return this.#byKey.get(key)?.row;
  }

  *keys(): Generator<string> {
    for (const cell of this.#byKey.values()) if (cell.row !== undefined) yield cell.key;
  }

  *values(): Generator<Row> {
    for (const { row } of this.#byKey.values()) if (row !== undefined) yield row;
  }

  *entries(): Generator<[string, Row]> {
    for (const { key, row } of this.#byKey.values()) if (row !== undefined) yield [key, row];
  }

  /** False when the same row stands there already. */
  set(key: string, row: Row): boolean {
    let cell = this.#byKey.get(key);
    if (cell?.row === undefined) {
      // The missing one counts as new, and new ones are the last.
      if (cell) this.#byKey.delete(key);
      cell ??= new Cell(this, key);
      this.#add(cell);
      this.#rowCount++;
    } else if (Object.is(cell.row, row)) return false;
    cell.row = row;
    markAll(cell.observers);
    return true;
  }

  /** False when there was none. */
  delete(key: string): boolean {
    const cell = this.#byKey.get(key);
    if (cell?.row === undefined) return false;
    cell.row = undefined;
    this.#rowCount--;
    if (cell.observers === undefined) this.letGo(cell);
    else markAll(cell.observers);
    return true;
  }

  clear(): void {
    for (const key of [...this.#byKey.keys()]) this.delete(key);
  }

  /** Keeps the cell of a missing row. Another one may stand for its key by now: then that one. */
  hold(cell: Cell<Row>): Cell<Row> {
    return this.#byKey.get(cell.key) ?? this.#add(cell);
  }

  letGo(cell: Cell<Row>): void {
    if (cell.isHeld) this.#byKey.delete(cell.key);
    cell.isHeld = false;
  }

  #add(cell: Cell<Row>): Cell<Row> {
    this.#byKey.set(cell.key, cell);
    cell.isHeld = true;
    return cell;
  }
}
