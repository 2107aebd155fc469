/*
 * Puts encryption in front of another storage: table rows are sealed on the way in and opened on
 * the way out, while blobs go through unchanged. Single-table writes also end in `write`, which
 * seals all rows before it hands the inner storage one batch. Reads go to the inner table and are
 * opened here; a record that can't be opened makes `get` throw, while `getAll` leaves it out. Both
 * directions share one key, imported at first use, and `close` stops writes but neither reads nor
 * wipes.
 */
import { coreLog } from "@/wire/core-logger";
import type { CacheKeyProvider } from "./key-providers";
import { type CacheStorage, type StorageTable, type TableWrite, tableIn, tableOf } from "./storage";

/**
 * Sealing and opening must agree on this length; after a change, records already stored would no
 * longer open.
 */
const VECTOR_BYTES = 12;
const OPENED_AT_ONCE = 64;

/** The record is damaged, or was sealed with another key. */
export class UnsealError extends Error {}

/**
 * Seals every record with AES-GCM: a vector of its own, then the ciphertext. Files pass as they are.
 */
export class SealedStorage implements CacheStorage {
  readonly #inner: CacheStorage;
  readonly #keys: CacheKeyProvider;
  /**
   * Holds the promise rather than the key, so that calls which come during the import wait for the
   * same one.
   */
  #key: Promise<CryptoKey> | null = null;
  #isClosed = false;

  constructor(inner: CacheStorage, keys: CacheKeyProvider) {
    this.#inner = inner;
    this.#keys = keys;
  }

  table(name: string): StorageTable<Uint8Array> {
    const inner = this.#inner.table(name);
    // Passing `this` sends `set`, `del` and `clear` through `write` below; the inner table serves
    // only reads.
    return tableIn(this, name, {
      get: async (key) => {
        const record = await inner.get(key);
        return record && this.#unseal(record);
      },
      getAll: async () => {
        const records = Object.entries(await inner.getAll());
        const opened: [string, Uint8Array][] = [];
        // Limits how many records are being decrypted at a time: 150 records go as 64, 64 and 22.
        for (let start = 0; start < records.length; start += OPENED_AT_ONCE) {
          const group = records.slice(start, start + OPENED_AT_ONCE);
          const rows = await Promise.all(
            group.map((record) => this.#unsealOrDrop(name, ...record)),
          );
          opened.push(...rows.filter((row) => row !== null));
        }
        return Object.fromEntries(opened);
      },
    });
  }

  async write(writes: readonly TableWrite[]): Promise<void> {
    // Null means deletion and passes unsealed. An empty array is truthy, so it is sealed like
    // other bytes.
    const sealRow = async ([key, bytes]: [string, Uint8Array | null]) =>
      [key, bytes && (await this.#seal(bytes))] as const;
    const sealing = writes.map(async ({ rows, ...write }) => {
      return { ...write, rows: new Map(await Promise.all([...rows].map(sealRow))) };
    });
    const sealed = await Promise.all(sealing);
    // Checked after the sealing, because `close` may be called while it is awaited.
    if (!this.#isClosed) await this.#inner.write(sealed);
  }

  blobTable(name: string): StorageTable<Blob> {
    const { get, getAll, write } = this.#inner.blobTable(name);
    return tableOf({
      get,
      getAll,
      // `tableOf` builds `set`, `del` and `clear` on this function, so the check covers them too.
      write: async (rows, options) => {
        if (!this.#isClosed) await write(rows, options);
      },
    });
  }

  wipe(): Promise<void> {
    return this.#inner.wipe();
  }

  /** From now on nothing is written, not even what is being sealed. */
  close(): void {
    this.#isClosed = true;
  }

  async #seal(bytes: Uint8Array): Promise<Uint8Array> {
    // AES-GCM must not meet the same vector twice under one key, so each record draws a new one.
    const vector = crypto.getRandomValues(new Uint8Array(VECTOR_BYTES));
    const algorithm = { name: "AES-GCM", iv: vector };
    const key = await this.#sealingKey();
    const ciphertext = await crypto.subtle.encrypt(algorithm, key, bytes as BufferSource);
    // The ciphertext includes a tag of 16 bytes: 100 bytes of data make a record of 12 + 116 =
    // 128.
    const record = new Uint8Array(VECTOR_BYTES + ciphertext.byteLength);
    record.set(vector);
    record.set(new Uint8Array(ciphertext), VECTOR_BYTES);
    return record;
  }

  async #unseal(record: Uint8Array): Promise<Uint8Array> {
    if (record.length <= VECTOR_BYTES) throw new UnsealError("encrypted record: too short");
    const algorithm = { name: "AES-GCM", iv: record.slice(0, VECTOR_BYTES) };
    // Stays outside the `try`: a key that can't be had must not pass for a damaged record, or
    // `getAll` would delete good ones.
    const key = await this.#sealingKey();
    try {
      const ciphertext = record.subarray(VECTOR_BYTES) as BufferSource;
      return new Uint8Array(await crypto.subtle.decrypt(algorithm, key, ciphertext));
    } catch (cause) {
      throw new UnsealError("encrypted record: can't be opened", { cause });
    }
  }

  /** A damaged record costs only itself. */
  async #unsealOrDrop(
    table: string,
    key: string,
    record: Uint8Array,
  ): Promise<[string, Uint8Array] | null> {
    try {
      return [key, await this.#unseal(record)];
    } catch (error) {
      // Other errors, such as a failed key import, fail the whole `getAll` and delete nothing.
      if (!(error instanceof UnsealError)) throw error;
      coreLog.warn("cache: corrupt record dropped", { table, key }, error);
      await this.#inner
        .table(table)
        .del(key)
        .catch(() => {}); // it is dropped again next time
      return null;
    }
  }

  #sealingKey(): Promise<CryptoKey> {
    // A failed import is forgotten, so the next call tries again; those already waiting get the
    // error.
    this.#key ??= this.#importKey().catch((error) => {
      this.#key = null;
      throw error;
    });
    return this.#key;
  }

  async #importKey(): Promise<CryptoKey> {
    const raw = (await this.#keys.getRawKey()) as BufferSource;
    return crypto.subtle.importKey("raw", raw, "AES-GCM", false, ["encrypt", "decrypt"]);
  }
}
