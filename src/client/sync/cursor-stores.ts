/** How far each stream was read, by the stream's key. */
export type CursorMap = ReadonlyMap<string, Uint8Array>;

export type CursorStore = {
  load(): Promise<CursorMap>;
  save(cursors: CursorMap): Promise<void>;
  clear(): Promise<void>;
};

export class MemoryCursorStore implements CursorStore {
  #cursors: CursorMap = new Map();

  async load(): Promise<CursorMap> {
    return new Map(this.#cursors);
  }

  async save(cursors: CursorMap): Promise<void> {
    this.#cursors = new Map(cursors);
  }

  async clear(): Promise<void> {
    this.#cursors = new Map();
  }
}

/** Lets the engine keep its store while the one behind it changes. */
export class CursorDelegate implements CursorStore {
  #store: CursorStore;

  constructor(store: CursorStore) {
    this.#store = store;
  }

  swap(store: CursorStore): void {
    this.#store = store;
  }

  load(): Promise<CursorMap> {
    return this.#store.load();
  }

  save(cursors: CursorMap): Promise<void> {
    return this.#store.save(cursors);
  }

  clear(): Promise<void> {
    return this.#store.clear();
  }
}
