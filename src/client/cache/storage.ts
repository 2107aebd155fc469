/** One named store of the offline cache. */
export type StorageTable<Value> = {
  get(key: string): Promise<Value | null>;
  set(key: string, value: Value): Promise<void>;
  del(key: string): Promise<void>;
  getAll(): Promise<Record<string, Value>>;
  clear(): Promise<void>;
  /** Many writes as one: all of them are done, or none. Null deletes. */
  write(rows: ReadonlyMap<string, Value | null>, options?: WriteOptions): Promise<void>;
};

export type WriteOptions = { clearFirst?: boolean };

/** What becomes of the rows of one table. */
export type TableWrite = WriteOptions & {
  table: string;
  rows: ReadonlyMap<string, Uint8Array | null>;
};

/** Where the cache keeps its records: the browser's database, or memory without one. */
export type CacheStorage = {
  table(name: string): StorageTable<Uint8Array>;
  /** Attachments that wait to be sent, as they are. */
  blobTable(name: string): StorageTable<Blob>;
  /** Writes to several tables as one, in this order. */
  write(writes: readonly TableWrite[]): Promise<void>;
  /** Empties every table. */
  wipe(): Promise<void>;
};

/** A table made of the few operations that the others follow from. */
export const tableOf = <Value>(
  operations: Pick<StorageTable<Value>, "get" | "getAll" | "write">,
): StorageTable<Value> => ({
  ...operations,
  set: (key, value) => operations.write(new Map([[key, value]])),
  del: (key) => operations.write(new Map([[key, null]])),
  clear: () => operations.write(new Map(), { clearFirst: true }),
});

/** A table that is written by way of its storage. */
export const tableIn = (
  storage: Pick<CacheStorage, "write">,
  name: string,
  { get, getAll }: Pick<StorageTable<Uint8Array>, "get" | "getAll">,
): StorageTable<Uint8Array> =>
  tableOf({
    get,
    getAll,
    write: (rows, options) => storage.write([{ table: name, rows, ...options }]),
  });

export class MemoryStorage implements CacheStorage {
  readonly #tables = new Map<string, Map<string, unknown>>();

  table(name: string): StorageTable<Uint8Array> {
    return this.#open(name);
  }

  blobTable(name: string): StorageTable<Blob> {
    return this.#open(name);
  }

  async write(writes: readonly TableWrite[]): Promise<void> {
    for (const { table, rows, ...options } of writes) await this.table(table).write(rows, options);
  }

  async wipe(): Promise<void> {
    for (const rows of this.#tables.values()) rows.clear();
  }

  #open<Value>(name: string): StorageTable<Value> {
    const stored = (this.#tables.get(name) ?? new Map()) as Map<string, Value>;
    this.#tables.set(name, stored);
    return tableOf({
      get: async (key) => stored.get(key) ?? null,
      getAll: async () => Object.fromEntries(stored),
      async write(rows, { clearFirst = false } = {}) {
        if (clearFirst) stored.clear();
        for (const [key, value] of rows) {
          if (value === null) stored.delete(key);
          else stored.set(key, value);
        }
      },
    });
  }
}
