type Writer = { part: number; stop: AbortController; done: Promise<unknown> };

/**
 * Who writes into which upload right now. Of a part that comes again only the newer one is written, and
 * nobody writes while an upload becomes a file, or ever after.
 */
export class PartWriters {
  readonly #writers = new Map<string, Set<Writer>>();
  readonly #closed = new Set<string>();

  isClosed(uploadId: string): boolean {
    return this.#closed.has(uploadId);
  }

  /** Lets `write` work until it is done or told to stop. */
  async write<T>(
    uploadId: string,
    part: number,
    write: (stopping: AbortSignal) => Promise<T>,
  ): Promise<T> {
    const stop = new AbortController();
    const former = this.#stop(uploadId, (writer) => writer.part === part);
    const done = former.then(() => write(stop.signal));
    const writer = { part, stop, done };
    const writers = this.#writers.get(uploadId) ?? new Set();
    this.#writers.set(uploadId, writers.add(writer));
    try {
      return await done;
    } finally {
      writers.delete(writer);
      if (writers.size === 0) this.#writers.delete(uploadId);
    }
  }

  /** Stops whoever still writes, and keeps others away until `work` is done. */
  async close<T>(uploadId: string, work: () => Promise<T>): Promise<T> {
    this.#closed.add(uploadId);
    try {
      await this.#stop(uploadId, () => true);
      return await work();
    } finally {
      this.#closed.delete(uploadId);
    }
  }

  async #stop(uploadId: string, isMeant: (writer: Writer) => boolean): Promise<void> {
    const writers = [...(this.#writers.get(uploadId) ?? [])].filter(isMeant);
    for (const { stop } of writers) stop.abort();
    await Promise.allSettled(writers.map(({ done }) => done));
  }
}
