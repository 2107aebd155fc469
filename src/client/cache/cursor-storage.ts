import type { OperationTelemetry } from "@/telemetry/operations";
import { coreLog } from "@/wire/core-logger";
import type { CursorMap, CursorStore } from "../sync/cursor-stores";
import { base64ToBytes, bytesToBase64 } from "./codecs";
import type { StorageTable } from "./storage";

export type KeyValueStore = Pick<StorageTable<Uint8Array>, "get" | "set" | "del">;

export type CursorStorageOptions = {
  store: KeyValueStore;
  /** Whose cursors these are: the user's id. */
  namespace: string;
  telemetry: OperationTelemetry;
  /** Resolves once everything that these cursors stand behind is stored; false when some is lost. */
  rowsStored?: () => Promise<boolean>;
};

/**
 * Keeps the places where the streams go on. `save` never makes its caller wait: the newest cursors
 * are written afterwards, one write at a time, and never before the rows that they stand for, since
 * nothing brings an event again whose cursor was stored.
 */
export class CursorStorage implements CursorStore {
  readonly #store: KeyValueStore;
  readonly #key: string;
  readonly #telemetry: OperationTelemetry;
  readonly #rowsStored: () => Promise<boolean>;
  #next: CursorMap | null = null;
  #writing: Promise<void> | null = null;

  constructor({ store, namespace, telemetry, rowsStored }: CursorStorageOptions) {
    this.#store = store;
    this.#key = `sync:cursors:${namespace}`;
    this.#telemetry = telemetry;
    this.#rowsStored = rowsStored ?? (async () => true);
  }

  async load(): Promise<CursorMap> {
    await this.#writing;
    try {
      const bytes = await this.#store.get(this.#key);
      if (!bytes) return new Map();
      const stored: Record<string, string> = JSON.parse(new TextDecoder().decode(bytes));
      return new Map(Object.entries(stored).map(([key, text]) => [key, base64ToBytes(text)]));
    } catch (error) {
      this.#telemetry.start("cache.cursors.decode").end(error);
      return new Map();
    }
  }

  async save(cursors: CursorMap): Promise<void> {
    this.#next = new Map(cursors);
    this.#writing ??= this.#writeNewest().finally(() => {
      this.#writing = null;
    });
  }

  async clear(): Promise<void> {
    this.#next = null;
    await this.#writing;
    await this.#store.del(this.#key);
  }

  async #writeNewest(): Promise<void> {
    while (this.#next) {
      const cursors = this.#next;
      this.#next = null;
      try {
        // The cursors of a moment may be stored when its rows are; later ones wait for their own.
        if (!(await this.#rowsStored())) continue;
        const texts = [...cursors].map(([key, cursor]) => [key, bytesToBase64(cursor)]);
        const json = JSON.stringify(Object.fromEntries(texts));
        await this.#store.set(this.#key, new TextEncoder().encode(json));
      } catch (error) {
        // It costs only a longer catch-up at the next start.
        coreLog.warn("cursors not saved", error);
      }
    }
  }
}
