import type { MirroredTable } from "./mirrored-stores";
import { type Change, changeOf } from "./row-changes";

/** One of the master's tables, with what the other tabs know of it. */
export class SentTable {
  readonly #table: MirroredTable;
  readonly #sent = new Map<string, unknown>();
  readonly #changed = new Set<string>();

  constructor(table: MirroredTable) {
    this.#table = table;
  }

  /** Without a key any row may have changed. */
  change(key?: string): void {
    if (key !== undefined) this.#changed.add(key);
    else for (const each of [...this.#sent.keys(), ...this.keys()]) this.#changed.add(each);
  }

  keys(): string[] {
    return [...this.#table.store.keys()];
  }

  /** What has changed since the others heard of it last. */
  takeChanges(): [key: string, Change | null][] {
    const keys = [...this.#changed];
    this.#changed.clear();
    return keys.flatMap((key): [string, Change | null][] => {
      if (!this.#table.store.has(key)) return this.#sent.delete(key) ? [[key, null]] : [];
      if (!this.#sent.has(key)) return this.takeRows([key]);
      const row = this.#packed(key);
      const change = changeOf(this.#sent.get(key), row);
      this.#sent.set(key, row);
      return change ? [[key, change]] : [];
    });
  }

  /** The rows as they are, for a tab that has none. */
  takeRows(keys: readonly string[]): [key: string, Change][] {
    const present = keys.filter((key) => this.#table.store.has(key));
    return present.map((key) => {
      const value = this.#packed(key);
      this.#sent.set(key, value);
      return [key, { kind: "value", value }];
    });
  }

  #packed(key: string): unknown {
    return this.#table.pack(this.#table.store.get(key));
  }
}
