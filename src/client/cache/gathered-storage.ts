import { createClock } from "../sync/clock";
import { type CacheStorage, type StorageTable, type TableWrite, tableIn } from "./storage";

/** The least time between the beginnings of two writes. */
const REST_MS = 30;

type Waiting = {
  writes: readonly TableWrite[];
  resolve(): void;
  reject(error: unknown): void;
};

const clock = createClock();
const pause = (ms: number) => new Promise<void>((resolve) => clock.defer(resolve, ms));

/**
 * Writes together what comes close together: a transaction costs more than the few rows in it. After
 * a quiet time a write begins at the end of its turn of the event loop.
 */
export class GatheredStorage implements CacheStorage {
  readonly #inner: CacheStorage;
  #waiting: Waiting[] = [];
  #isWriting = false;

  constructor(inner: CacheStorage) {
    this.#inner = inner;
  }

  table(name: string): StorageTable<Uint8Array> {
    return tableIn(this, name, this.#inner.table(name));
  }

  /** Files are few, and large. */
  blobTable(name: string): StorageTable<Blob> {
    return this.#inner.blobTable(name);
  }

  write(writes: readonly TableWrite[]): Promise<void> {
    return new Promise((resolve, reject) => {
      this.#waiting.push({ writes, resolve, reject });
      if (!this.#isWriting) void this.#writeAll();
    });
  }

  wipe(): Promise<void> {
    return this.#inner.wipe();
  }

  async #writeAll(): Promise<void> {
    this.#isWriting = true;
    await pause(0);
    while (this.#waiting.length > 0) {
      const rested = pause(REST_MS);
      await this.#writeTogether(this.#waiting.splice(0));
      await rested;
    }
    this.#isWriting = false;
  }

  async #writeTogether(waiting: readonly Waiting[]): Promise<void> {
    try {
      await this.#inner.write(waiting.flatMap(({ writes }) => writes));
      for (const { resolve } of waiting) resolve();
    } catch (error) {
      // What can't be written costs only itself.
      if (waiting.length > 1) for (const each of waiting) await this.#writeTogether([each]);
      else waiting[0]?.reject(error);
    }
  }
}
