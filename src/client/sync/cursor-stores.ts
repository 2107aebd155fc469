/** How far each stream was read, by the stream's key. */
export type CursorMap = ReadonlyMap<string, Uint8Array>;

/** The keys of the streams whose places changed since they were saved last; null for all. */
export type ChangedStreams = ReadonlySet<string> | null;

export type CursorStore = {
  load(): Promise<CursorMap>;
  save(cursors: CursorMap, changed?: ChangedStreams): Promise<void>;
  clear(): Promise<void>;
};

/** What became of each changed place, given the streams that were saved before. */
export function* changesOf(
  cursors: CursorMap,
  changed: ChangedStreams,
  saved: Iterable<string>,
): Generator<[key: string, cursor: Uint8Array | undefined]> {
  const keys = changed ?? new Set([...cursors.keys(), ...saved]);
  for (const key of keys) yield [key, cursors.get(key)];
}

export class MemoryCursorStore implements CursorStore {
  readonly #cursors = new Map<string, Uint8Array>();

  async load(): Promise<CursorMap> {
    return new Map(this.#cursors);
  }

  async save(cursors: CursorMap, changed: ChangedStreams = null): Promise<void> {
    for (const [key, cursor] of changesOf(cursors, changed, this.#cursors.keys())) {
      if (cursor) this.#cursors.set(key, cursor);
      else this.#cursors.delete(key);
    }
  }

  async clear(): Promise<void> {
    this.#cursors.clear();
  }
}
