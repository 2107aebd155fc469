/*
 * Stands in front of a storage that can be replaced at any time. The tables it hands out look up
 * the current storage on each call, so one taken before `swap` reads and writes the new storage
 * afterwards.
 */
import {
  type CacheStorage,
  MemoryStorage,
  type StorageTable,
  type TableWrite,
  tableOf,
} from "./storage";

/** Lets its users keep their tables while the storage behind them changes; memory at first. */
export class StorageDelegate implements CacheStorage {
  #storage: CacheStorage = new MemoryStorage();

  swap(storage: CacheStorage): void {
    // Rows aren't carried over: what the former storage held is no longer seen through this one.
    this.#storage = storage;
  }

  table(name: string): StorageTable<Uint8Array> {
    return forwarding(() => this.#storage.table(name));
  }

  blobTable(name: string): StorageTable<Blob> {
    return forwarding(() => this.#storage.blobTable(name));
  }

  write(writes: readonly TableWrite[]): Promise<void> {
    return this.#storage.write(writes);
  }

  wipe(): Promise<void> {
    return this.#storage.wipe();
  }
}

const forwarding = <Value>(current: () => StorageTable<Value>): StorageTable<Value> =>
  tableOf({
    get: (key) => current().get(key),
    getAll: () => current().getAll(),
    write: (rows, options) => current().write(rows, options),
  });
