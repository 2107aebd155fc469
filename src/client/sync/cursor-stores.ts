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
