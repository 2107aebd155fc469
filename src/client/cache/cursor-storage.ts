import type { OperationTelemetry } from "@/telemetry/operations";
import { coreLog } from "@/wire/core-logger";
import type { ChangedStreams, CursorMap, CursorStore } from "../sync/cursor-stores";
import { base64ToBytes, bytesToBase64 } from "./codecs";
import type { StorageTable } from "./storage";

export type KeyValueStore = Pick<StorageTable<Uint8Array>, "get" | "write">;

export type CursorStorageOptions = {
  store: KeyValueStore;
  /** Whose cursors these are: the user's id. */
  namespace: string;
  telemetry: OperationTelemetry;
  /** Resolves once everything that these cursors stand behind is stored; false when some is lost. */
  rowsStored?: () => Promise<boolean>;
};

/** The least time between two writes. What comes in it is caught up with again after a crash. */
const REST_MS = 1000;
/** So many changes lie beside the large record before it is written anew. */
const MOST_RECENT = 500;

/** By stream; null when it is no longer followed. */
type Changes = Map<string, Uint8Array | null>;

/** Some changes, or all places there are. */
type Saved = { isWhole: boolean; changes: Changes };

const encode = (places: ReadonlyMap<string, Uint8Array | null>): Uint8Array => {
  const texts = [...places].map(([key, cursor]) => [key, cursor && bytesToBase64(cursor)]);
  return new TextEncoder().encode(JSON.stringify(Object.fromEntries(texts)));
};

function decode(bytes: Uint8Array | null): Changes {
  const stored: Record<string, string | null> = bytes
    ? JSON.parse(new TextDecoder().decode(bytes))
    : {};
  return new Map(
    Object.entries(stored).map(([key, text]) => [key, text === null ? null : base64ToBytes(text)]),
  );
}

function applyTo(places: Map<string, Uint8Array>, changes: Changes): void {
  for (const [key, cursor] of changes) {
    if (cursor) places.set(key, cursor);
    else places.delete(key);
  }
}

/**
 * Keeps the places where the streams go on. `save` never makes its caller wait: the newest cursors
 * are written afterwards, one write at a time, and never before the rows that they stand for, since
 * nothing brings an event again whose cursor was stored.
 *
 * An account may follow thousands of streams, and each message moves one: all places lie in one
 * record, and those that have moved since it was written in a second, small one.
 */
export class CursorStorage implements CursorStore {
  readonly #store: KeyValueStore;
  readonly #keys: { all: string; recent: string };
  readonly #telemetry: OperationTelemetry;
  readonly #rowsStored: () => Promise<boolean>;
  /** What was saved since the last write began. */
  #next: Saved | null = null;
  #all = new Map<string, Uint8Array>();
  #recent: Changes = new Map();
  /** The large record lacks something, or is of another tab. */
  #isOutdated = true;
  #writing: Promise<void> | null = null;
  /** How many wait for what is saved to be written. */
  #waiting = 0;
  #endRest = () => {};

  constructor({ store, namespace, telemetry, rowsStored }: CursorStorageOptions) {
    this.#store = store;
    const all = `sync:cursors:${namespace}`;
    this.#keys = { all, recent: `${all}:recent` };
    this.#telemetry = telemetry;
    this.#rowsStored = rowsStored ?? (async () => true);
  }

  async load(): Promise<CursorMap> {
    await this.#written();
    try {
      const { all, recent } = this.#keys;
      const places = new Map<string, Uint8Array>();
      for (const key of [all, recent]) applyTo(places, decode(await this.#store.get(key)));
      return places;
    } catch (error) {
      this.#telemetry.start("cache.cursors.decode").end(error);
      return new Map();
    }
  }

  async save(cursors: CursorMap, changed: ChangedStreams = null): Promise<void> {
    if (changed === null) this.#next = { isWhole: true, changes: new Map(cursors) };
    else {
      this.#next ??= { isWhole: false, changes: new Map() };
      for (const key of changed) this.#next.changes.set(key, cursors.get(key) ?? null);
    }
    this.#writing ??= this.#writeAll();
  }

  async clear(): Promise<void> {
    this.#next = null;
    await this.#written();
    this.#isOutdated = true;
    await this.#store.write(new Map(Object.values(this.#keys).map((key) => [key, null])));
  }

  async #written(): Promise<void> {
    this.#waiting++;
    this.#endRest();
    await this.#writing;
    this.#waiting--;
  }

  async #writeAll(): Promise<void> {
    while (this.#next) {
      const saved = this.#next;
      this.#next = null;
      await this.#write(saved);
      if (this.#waiting === 0) await this.#rest();
    }
    this.#writing = null;
  }

  #rest(): Promise<void> {
    return new Promise((resolve) => {
      const timer = setTimeout(resolve, REST_MS);
      this.#endRest = () => {
        clearTimeout(timer);
        resolve();
      };
    });
  }

  /** What can't be written now is written with the next changes. */
  async #write({ isWhole, changes }: Saved): Promise<void> {
    if (isWhole) {
      this.#all = new Map();
      this.#isOutdated = true;
    }
    applyTo(this.#all, changes);
    for (const [key, cursor] of changes) this.#recent.set(key, cursor);
    const renews = this.#isOutdated || this.#recent.size > MOST_RECENT;
    const { all, recent } = this.#keys;
    const records = new Map([[recent, renews ? null : encode(this.#recent)]]);
    if (renews) records.set(all, encode(this.#all));
    try {
      // The cursors of a moment may be stored when its rows are; later ones wait for their own.
      if (!(await this.#rowsStored())) return;
      await this.#store.write(records);
      if (renews) this.#recent.clear();
      if (renews) this.#isOutdated = false;
    } catch (error) {
      // It costs only a longer catch-up at the next start.
      coreLog.warn("cursors not saved", error);
    }
  }
}
