/** One named store of the offline cache. */
export type StorageTable<Value> = {
  get(key: string): Promise<Value | null>;
  set(key: string, value: Value): Promise<void>;
  del(key: string): Promise<void>;
  getAll(): Promise<Record<string, Value>>;
  clear(): Promise<void>;
};

/** Where the cache keeps its records: the browser's database, or memory without one. */
export type CacheStorage = {
  table(name: string): StorageTable<Uint8Array>;
  /** Attachments that wait to be sent, as they are. */
  blobTable(name: string): StorageTable<Blob>;
  wipe(): Promise<void>;
};

export class MemoryStorage implements CacheStorage {
  readonly #tables = new Map<string, Map<string, unknown>>();

  table(name: string): StorageTable<Uint8Array> {
    return this.#open(name);
  }

  blobTable(name: string): StorageTable<Blob> {
    return this.#open(name);
  }

  async wipe(): Promise<void> {
    for (const rows of this.#tables.values()) rows.clear();
  }

  #open<Value>(name: string): StorageTable<Value> {
    const rows = (this.#tables.get(name) ?? new Map()) as Map<string, Value>;
    this.#tables.set(name, rows);
    return {
      get: async (key) => rows.get(key) ?? null,
      set: async (key, value) => void rows.set(key, value),
      del: async (key) => void rows.delete(key),
      getAll: async () => Object.fromEntries(rows),
      clear: async () => rows.clear(),
    };
  }
}
