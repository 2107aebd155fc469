/** Runs the writes of a key one after another: the last one asked for is the last one done. */
export class KeyedWrites {
  readonly #last = new Map<string, Promise<void>>();

  /** How many keys have writes that aren't done. */
  get size(): number {
    return this.#last.size;
  }

  /** Fails when this write does; the next one runs all the same. */
  run(key: string, write: () => Promise<void>): Promise<void> {
    const written = (this.#last.get(key) ?? Promise.resolve()).then(write);
    const settled = written.catch(() => {});
    this.#last.set(key, settled);
    void settled.then(() => {
      if (this.#last.get(key) === settled) this.#last.delete(key);
    });
    return written;
  }
}
