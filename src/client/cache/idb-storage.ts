/*
 * Stores records in IndexedDB and reads them back whole. A write cuts bytes into pieces under
 * neighbouring keys, and a read fetches the entries in key order and joins them again; blobs stay
 * in one piece. Reads and writes each run in one transaction of the shared connection, which hands
 * over results only once that transaction is complete. The joining relies on the key order and on
 * old pieces being deleted before new ones are put.
 */
import { type DatabaseLayout, IdbConnection } from "./idb-connection";
import {
  type CacheStorage,
  type StorageTable,
  type TableWrite,
  tableIn,
  tableOf,
  type WriteOptions,
} from "./storage";

/** Browsers read values above some 64 KiB several times slower. */
const PIECE_BYTES = 30_000;
/** And answers of many such values slower still, while one answer for each value costs more too. */
const KEYS_PER_ANSWER = 16;

/** Between a record's key and the number of a further piece; no id has it. */
const PIECE_MARK = "\0";
/**
 * Takes in the key itself and its further pieces, but no longer key: the mark is the lowest
 * character, so "ab" sorts after all pieces of "a".
 */
const recordRange = (key: string) => IDBKeyRange.bound(key, `${key}${PIECE_MARK}\uffff`);

type StoredRecord = [key: string, value: unknown];

/** The browser's object database. Large records lie there in pieces. */
export class IdbStorage implements CacheStorage {
  readonly #stores: readonly string[];
  readonly #connection: IdbConnection;

  constructor(layout: DatabaseLayout) {
    this.#stores = layout.stores;
    this.#connection = new IdbConnection(layout);
  }

  table(name: string): StorageTable<Uint8Array> {
    return tableIn(this, name, {
      // A missing key gives an empty list, hence null; an empty record has one empty piece and
      // gives empty bytes.
      get: async (key) => joinPieces(await this.#read(name, recordRange(key))).get(key) ?? null,
      getAll: async () => Object.fromEntries(joinPieces(await this.#read(name))),
    });
  }

  blobTable(name: string): StorageTable<Blob> {
    const isBlob = (record: StoredRecord): record is [string, Blob] => record[1] instanceof Blob;
    return tableOf({
      get: async (key) => (await this.#read(name, recordRange(key))).find(isBlob)?.[1] ?? null,
      getAll: async () => Object.fromEntries((await this.#read(name)).filter(isBlob)),
      write: (rows, options = {}) =>
        this.#connection.run(name, "readwrite", (transaction) => {
          // A blob goes in whole under its plain key, so reading needs no joining.
          const put = (store: IDBObjectStore, key: string, blob: Blob) => store.put(blob, key);
          writeRows(transaction.objectStore(name), rows, options, put);
          return () => {};
        }),
    });
  }

  write(writes: readonly TableWrite[]): Promise<void> {
    // Several writes may name one table. All of them share one transaction, so either everything
    // is stored or nothing is. They apply in order, and the last one wins for the same key. An
    // empty list rejects, since IndexedDB opens no transaction without a store.
    const names = new Set(writes.map(({ table }) => table));
    return this.#connection.run([...names], "readwrite", (transaction) => {
      for (const { table, rows, ...options } of writes) {
        writeRows(transaction.objectStore(table), rows, options, putPieces);
      }
      return () => {};
    });
  }

  /** Other pages may go on using the database meanwhile. */
  wipe(): Promise<void> {
    return this.#connection.run(this.#stores, "readwrite", (transaction) => {
      for (const name of this.#stores) transaction.objectStore(name).clear();
      return () => {};
    });
  }

  #read(name: string, range?: IDBKeyRange): Promise<StoredRecord[]> {
    return this.#connection.run(name, "readonly", (transaction) => {
      const store = transaction.objectStore(name);
      // The keys come first because getAll gives values without them. The value requests are made
      // inside the success handler, while the transaction is still active. 40 keys make groups of
      // 16, 16 and 8.
      const keys = store.getAllKeys(range);
      const answers: IDBRequest<unknown[]>[] = [];
      keys.onsuccess = () => {
        for (let start = 0; start < keys.result.length; start += KEYS_PER_ANSWER) {
          const group = keys.result.slice(start, start + KEYS_PER_ANSWER);
          // The keys are sorted and nothing can change within the transaction, so the first and
          // last key bound exactly this group.
          answers.push(store.getAll(IDBKeyRange.bound(group[0], group.at(-1))));
        }
      };
      return () => {
        // Answers were pushed in key order, so the flattened values match the keys by index.
        const values = answers.flatMap(({ result }) => result);
        return keys.result.map((key, index) => [String(key), values[index]]);
      };
    });
  }
}

function writeRows<Value>(
  store: IDBObjectStore,
  rows: ReadonlyMap<string, Value | null>,
  { clearFirst = false }: WriteOptions,
  put: (store: IDBObjectStore, key: string, value: Value) => void,
): void {
  if (clearFirst) store.clear();
  for (const [key, value] of rows) {
    // Removes every old piece, also for a null row, which is a deletion. After a clear there is
    // nothing left to remove.
    if (!clearFirst) store.delete(recordRange(key));
    if (value !== null) put(store, key, value);
  }
}

function putPieces(store: IDBObjectStore, key: string, bytes: Uint8Array): void {
  // The test for zero lets an empty record still store one piece; otherwise it would read as
  // missing. 70,000 bytes give pieces starting at 0, 30,000 and 60,000, the last 10,000 long.
  for (let start = 0; start === 0 || start < bytes.length; start += PIECE_BYTES) {
    const number = start / PIECE_BYTES;
    // A fixed width keeps the pieces in their order.
    const place = number === 0 ? "" : `${PIECE_MARK}${String(number).padStart(6, "0")}`;
    // A copy, not a view: storing a view would clone the whole buffer behind it with each piece.
    store.put(bytes.slice(start, start + PIECE_BYTES), `${key}${place}`);
  }
}

/** Puts records together; the pieces of each one follow one another. */
function joinPieces(records: readonly StoredRecord[]): Map<string, Uint8Array> {
  const pieces = new Map<string, Uint8Array[]>();
  for (const [place, value] of records) {
    const [key = ""] = place.split(PIECE_MARK, 1);
    if (!(value instanceof Uint8Array)) continue;
    const known = pieces.get(key);
    if (known) known.push(value);
    else pieces.set(key, [value]);
  }
  return new Map([...pieces].map(([key, parts]) => [key, joined(parts)]));
}

function joined(parts: readonly Uint8Array[]): Uint8Array {
  const [first] = parts;
  // A record of one piece is returned as it was read, without copying.
  if (first && parts.length === 1) return first;
  const whole = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0));
  let offset = 0;
  for (const part of parts) {
    whole.set(part, offset);
    offset += part.length;
  }
  return whole;
}
