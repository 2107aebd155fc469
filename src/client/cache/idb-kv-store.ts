import type { KeyValueStore } from "./cursor-storage";
import { openBackend } from "./open-backend";

/** Keeps the sync cursors of a client whose cache can't be opened; not sealed. */
export class IdbKvStore implements KeyValueStore {
  readonly #table = openBackend({ name: "ulmera", version: 1, stores: ["kv"] }).table("kv");

  get(key: string): Promise<Uint8Array | null> {
    return this.#table.get(key);
  }

  set(key: string, value: Uint8Array): Promise<void> {
    return this.#table.set(key, value);
  }

  del(key: string): Promise<void> {
    return this.#table.del(key);
  }
}
