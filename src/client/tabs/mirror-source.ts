/*
 * Serves this tab's stores to the tabs that copy them. Store listeners note what changed and a
 * microtask sends the notes as one message, while a hello starts a snapshot in parts. Both run
 * over one channel, and pending changes go out before each part of rows, so a copy can apply
 * messages in the order they come.
 */
import { WorkSlice } from "../cache/work-slice";
import type { MirrorMessage, MirrorOptions, TableChanges } from "./mirror-messages";
import { withOwnBytes } from "./row-changes";
import { SentTable } from "./sent-table";

const ROWS_PER_PART = 20;

/**
 * Tells the other tabs what this one knows. Most people have one tab, so nothing is told before
 * somebody asks: then everything, in parts, and from there on what changes in each turn.
 */
export class MirrorSource {
  readonly #options: MirrorOptions;
  readonly #life = new AbortController();
  readonly #tables: ReadonlyMap<string, SentTable>;
  /**
   * Names only: the value is read when it is sent, so several changes in one turn send just the
   * latest.
   */
  readonly #changedValues = new Set<string>();
  #isHeard = false;
  #isGathering = false;

  constructor(options: MirrorOptions) {
    this.#options = options;
    const { tables } = options.stores;
    this.#tables = new Map([...tables].map(([name, table]) => [name, new SentTable(table)]));
  }

  start(): void {
    const { signal } = this.#life;
    const { stores, channel } = this.#options;
    const hear = ({ data }: MessageEvent<MirrorMessage>) => {
      if (data.kind === "hello") void this.#answer(data.request);
    };
    channel.addEventListener("message", hear, { signal });
    const stops = [
      ...[...this.#tables].map(([name, table]) =>
        stores.tables.get(name)?.store.listen((key) => this.#gather(() => table.change(key))),
      ),
      ...[...stores.values].map(([name, store]) =>
        store.listen(() => this.#gather(() => this.#changedValues.add(name))),
      ),
    ];
    signal.addEventListener("abort", () => {
      for (const stop of stops) stop?.();
    });
    // Comes after the listener is in place, because copies answer a call with the hello that it
    // waits for.
    this.#post({ kind: "call" });
  }

  stop(): void {
    this.#life.abort();
    // Makes the copies forget this source and ask again. The channel must still be open here.
    this.#post({ kind: "call" });
  }

  #gather(note: () => void): void {
    if (!this.#isHeard) return;
    note();
    // The first note of a turn schedules the sending and later ones join it: three changed rows
    // make one message.
    if (this.#isGathering) return;
    this.#isGathering = true;
    queueMicrotask(() => {
      this.#isGathering = false;
      if (!this.#life.signal.aborted) this.#sendChanges();
    });
  }

  #sendChanges(): void {
    const tables: TableChanges = {};
    for (const [name, table] of this.#tables) {
      const changes = table.takeChanges();
      if (changes.length > 0) tables[name] = changes;
    }
    const values = this.#valuesOf(this.#changedValues);
    this.#changedValues.clear();
    if (Object.keys(tables).length + Object.keys(values).length === 0) return;
    this.#post({ kind: "changes", from: this.#options.tabId, tables, values });
  }

  async #answer(to: string): Promise<void> {
    // Set before the first part: a row that is already sent may change during a pause, and would
    // otherwise stay outdated in the copy.
    this.#isHeard = true;
    const { tabId: from, stores } = this.#options;
    const slice = new WorkSlice();
    for (const [name, table] of this.#tables) {
      const keys = table.keys();
      // 45 rows go out as 20, 20 and 5; an empty table sends no part.
      for (let start = 0; start < keys.length; start += ROWS_PER_PART) {
        // The others get this part too late to notice what it already contains.
        this.#sendChanges();
        const rows = table.takeRows(keys.slice(start, start + ROWS_PER_PART));
        const tables = { [name]: rows };
        this.#post({ kind: "snapshot", to, from, tables, values: {}, isLast: false });
        // Others run during this pause, stop included, hence the check after it.
        if (slice.isOver) await slice.next();
        if (this.#life.signal.aborted) return;
      }
    }
    // Read after all the rows, since copies ignore values until the last part. That part is sent
    // even without any rows, so a copy can finish.
    const values = this.#valuesOf(stores.values.keys());
    this.#post({ kind: "snapshot", to, from, tables: {}, values, isLast: true });
  }

  #valuesOf(names: Iterable<string>): Record<string, unknown> {
    const { values } = this.#options.stores;
    return Object.fromEntries([...names].map((name) => [name, values.get(name)?.get()]));
  }

  #post(message: MirrorMessage): void {
    this.#options.channel.postMessage(withOwnBytes(message));
  }
}
