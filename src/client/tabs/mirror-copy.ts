import type { MirrorMessage, MirrorOptions, TableChanges } from "./mirror-messages";
import { applyChange, type Change, changeOf } from "./row-changes";

/**
 * Makes this tab's stores like the master's.
 *
 * asking → filling: a master answers; if two tabs believe that they are it, the first one counts
 * filling → in step: the last part is here, and what the master doesn't know is dropped
 * any → asking: another tab became master, or the master stopped being it
 */
export class MirrorCopy {
  readonly #options: MirrorOptions;
  readonly #life = new AbortController();
  /** By table: the rows as the master sent them. Its changes build on these. */
  readonly #received = new Map<string, Map<string, unknown>>();
  #source: string | null = null;
  #isWhole = false;
  #request = "";
  #requests = 0;

  constructor(options: MirrorOptions) {
    this.#options = options;
  }

  start(): void {
    const { signal } = this.#life;
    this.#options.channel.addEventListener("message", ({ data }) => this.#hear(data), { signal });
    this.#ask();
  }

  stop(): void {
    this.#life.abort();
  }

  #ask(): void {
    const { stores, tabId, channel } = this.#options;
    for (const name of stores.tables.keys()) this.#received.set(name, new Map());
    this.#source = null;
    this.#isWhole = false;
    this.#request = `${tabId}:${++this.#requests}`;
    const hello: MirrorMessage = { kind: "hello", request: this.#request };
    channel.postMessage(hello);
  }

  #hear(message: MirrorMessage): void {
    if (message.kind === "call") this.#ask();
    if (message.kind === "call" || message.kind === "hello") return;
    if (message.kind === "snapshot") {
      if (message.to !== this.#request) return;
      if (this.#source === null) this.#options.onBegun?.();
      this.#source ??= message.from;
    }
    if (message.from !== this.#source) return;
    this.#applyTables(message.tables);
    const isLast = message.kind === "snapshot" && message.isLast;
    this.#isWhole ||= isLast;
    // They speak of the whole world: the last part brings them.
    if (!this.#isWhole) return;
    for (const [name, value] of Object.entries(message.values)) {
      const store = this.#options.stores.values.get(name);
      const change = changeOf(store?.get(), value);
      if (change) store?.set(applyChange(store.get(), change));
    }
    if (!isLast) return;
    this.#dropUnknown();
    this.#options.onCopied?.();
  }

  #applyTables(tables: TableChanges): void {
    for (const [name, changes] of Object.entries(tables)) {
      for (const [key, change] of changes) this.#applyRow(name, key, change);
    }
  }

  #applyRow(name: string, key: string, change: Change | null): void {
    const table = this.#options.stores.tables.get(name);
    const received = this.#received.get(name);
    // A tab of another build may know more tables.
    if (!table || !received) return;
    const { store, pack, unpack } = table;
    if (!change) {
      received.delete(key);
      store.delKey(key);
      return;
    }
    // The snapshot that is on its way brings this row whole.
    if (change.kind !== "value" && !received.has(key)) return;
    const shown = store.get(key);
    const before = received.get(key) ?? (shown === undefined ? undefined : pack(shown));
    // Of a whole row only what is new is taken over: what shows the rest stays as it is.
    const news = change.kind === "value" ? changeOf(before, change.value) : change;
    const row = news ? applyChange(before, news) : before;
    received.set(key, row);
    if (news) store.setKey(key, unpack(row));
  }

  #dropUnknown(): void {
    for (const [name, { store }] of this.#options.stores.tables) {
      const received = this.#received.get(name);
      for (const key of [...store.keys()]) if (!received?.has(key)) store.delKey(key);
    }
  }
}
