type Writer = { stop: AbortController; done: Promise<unknown> };

/** Who writes into which upload right now. Nobody does while it becomes a file, or ever after. */
export class PartWriters {
  readonly #writers = new Map<string, Set<Writer>>();
  readonly #closed = new Set<string>();

  isClosed(uploadId: string): boolean {
    return this.#closed.has(uploadId);
  }

  /** Lets `write` work until it is done or told to stop. */
  async write<T>(uploadId: string, write: (stopping: AbortSignal) => Promise<T>): Promise<T> {
    const stop = new AbortController();
    const done = write(stop.signal);
    const writer = { stop, done };
    const others = this.#writers.get(uploadId) ?? new Set();
    this.#writers.set(uploadId, others.add(writer));
    try {
      return await done;
    } finally {
      others.delete(writer);
      if (others.size === 0) this.#writers.delete(uploadId);
    }
  }

  /** Stops whoever still writes, and keeps others away until `work` is done. */
  async close<T>(uploadId: string, work: () => Promise<T>): Promise<T> {
    this.#closed.add(uploadId);
    try {
      const writers = [...(this.#writers.get(uploadId) ?? [])];
      for (const { stop } of writers) stop.abort();
      await Promise.allSettled(writers.map(({ done }) => done));
      return await work();
    } finally {
      this.#closed.delete(uploadId);
    }
  }
}
