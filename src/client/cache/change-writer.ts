import { coreLog } from "@/wire/core-logger";
import { GONE, PACK_KEY, pack } from "./pack";
import type { PersistedPart } from "./persisted-world";
import type { StorageTable, WriteOptions } from "./storage";
import { WorkSlice } from "./work-slice";

/** Between writes the page has its turn. */
const ROWS_PER_WRITE = 50;
/** So long a write that failed waits for the next change to go with. */
const RETRY_MS = 10_000;

const pause = async (ms: number): Promise<void> => {
  if (ms > 0) await new Promise((resolve) => setTimeout(resolve, ms));
};

export type ChangeWriterOptions = {
  part: PersistedPart;
  target: StorageTable<Uint8Array>;
  /** How long the first change waits for others; otherwise for the rest of the turn. */
  gatherMs?: number;
  /** The least time between two writes. */
  restMs?: number;
  /** The rows may lie in a pack. */
  isPackable?: boolean;
  /** Runs a write, and answers whether it was done. */
  attempt(write: () => Promise<void>): Promise<boolean>;
};

/**
 * Writes the changed rows of one part of the world, each as it is when its turn comes. States:
 *
 * paused → idle: `resume`
 * idle → gathering: a row changed, or did so while this was paused
 * gathering → writing → idle: one write at a time, so that no older row lands on a newer one
 * writing → gathering: a write failed, and its rows go with the next one
 * any → paused: `pause`; what changes is remembered
 */
export class ChangeWriter {
  readonly #options: ChangeWriterOptions;
  readonly #stopListening: () => void;
  readonly #changed = new Set<string>();
  #isCleared = false;
  #isPaused = true;
  #isGathering = false;
  /** The last write that was asked for, and with it all before. */
  #written: Promise<void> = Promise.resolve();
  #rested = Promise.resolve();
  #unfinished = 0;
  #isPackDue = false;
  /** Runs while rows of a write that failed are missing. */
  #retry: ReturnType<typeof setTimeout> | undefined;

  constructor(options: ChangeWriterOptions) {
    this.#options = options;
    this.#stopListening = options.part.listen({
      change: (key) => {
        this.#changed.add(key);
        this.#gather();
      },
      clear: () => {
        this.#changed.clear();
        this.#isCleared = true;
        this.#gather();
      },
    });
  }

  get name(): string {
    return this.#options.part.name;
  }

  get isBusy(): boolean {
    return this.#unfinished > 0;
  }

  resume(): void {
    this.#isPaused = false;
    if (this.#isCleared || this.#changed.size > 0) this.#gather();
  }

  pause(): void {
    this.#isPaused = true;
    this.#endRetry();
  }

  end(): void {
    this.pause();
    this.#stopListening();
    this.#changed.clear();
  }

  /** What was stored is gone: the next `resume` writes every row. */
  changeAll(): void {
    for (const key of this.#options.part.keys()) this.#changed.add(key);
  }

  /** Writes all rows together, with the next changes or without any. */
  pack(): void {
    this.#isPackDue = true;
    this.#gather();
  }

  /** Resolves when everything that has changed until now is stored; false when it isn't. */
  async stored(): Promise<boolean> {
    await this.#written;
    return !this.#isPaused && this.#retry === undefined;
  }

  #gather(): void {
    if (this.#isPaused || this.#isGathering) return;
    this.#isGathering = true;
    this.#unfinished++;
    this.#written = this.#writeAfter(this.#written).finally(() => this.#unfinished--);
  }

  async #writeAfter(earlier: Promise<void>): Promise<void> {
    const { gatherMs = 0, restMs = 0 } = this.#options;
    await earlier;
    await Promise.all([this.#rested, pause(gatherMs)]);
    this.#isGathering = false;
    this.#rested = pause(restMs);
    this.#endRetry();
    const keys = [...this.#changed];
    this.#changed.clear();
    if (this.#isPackDue && !this.#isPaused && (await this.#writePack())) return;
    while (this.#isCleared || keys.length > 0) {
      const clearFirst = this.#isCleared;
      this.#isCleared = false;
      const batch = keys.splice(0, ROWS_PER_WRITE);
      // Another tab may write newer rows by now.
      if (!this.#isPaused && (await this.#write(batch, { clearFirst }))) continue;
      this.#isCleared ||= clearFirst;
      for (const key of [...batch, ...keys]) this.#changed.add(key);
      if (!this.#isPaused) this.#retry = setTimeout(() => this.#gather(), RETRY_MS);
      return;
    }
  }

  /** What changes meanwhile is written after it. */
  async #writePack(): Promise<boolean> {
    const { part, target, attempt } = this.#options;
    this.#isPackDue = false;
    const rows = new Map<string, Uint8Array>();
    const slice = new WorkSlice();
    for (const key of [...part.keys()]) {
      for (const [, row] of this.#encode(key)) if (row && row !== GONE) rows.set(key, row);
      if (slice.isOver) await slice.next();
    }
    // Emptied or taken over by another tab.
    if (this.#isCleared || this.#isPaused) return false;
    const packed = new Map([[PACK_KEY, pack(rows)]]);
    return attempt(() => target.write(packed, { clearFirst: true }));
  }

  #endRetry(): void {
    clearTimeout(this.#retry);
    this.#retry = undefined;
  }

  /** False when the rows aren't stored. */
  #write(keys: readonly string[], options: WriteOptions): Promise<boolean> {
    const { target, attempt } = this.#options;
    const rows = new Map(keys.flatMap((key) => this.#encode(key)));
    return attempt(() => target.write(rows, options));
  }

  /** A row that can't be encoded costs only itself. */
  #encode(key: string): [string, Uint8Array | null][] {
    const { part, isPackable } = this.#options;
    try {
      return [[key, part.encode(key) ?? (isPackable ? GONE : null)]];
    } catch (error) {
      coreLog.warn("cache: write failed", { table: part.name, key }, error);
      return [];
    }
  }
}
