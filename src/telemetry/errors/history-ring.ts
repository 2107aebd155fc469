import { id, mono, nano } from "./measures";
import type { HistoryItem, RetainedHistory } from "./records";
import type { ErrorClientOptions } from "./types";

const prunedAtOnce = 100;

/** What went on before an error: a ring of so many entries, each of which stays for so long. */
export class HistoryRing {
  readonly isKept: boolean;
  readonly #maxEntries: number;
  readonly #maxAgeMs: number;

  /** Exceptions and entries count in one sequence. */
  #runtimeId = id();
  #sequence = 0;
  #since = nano();
  #evicted = 0;
  #items: HistoryItem[] = [];
  /** Where it begins: what lies before is pruned already. */
  #first = 0;

  constructor({
    enabled = true,
    maxEntries = 100,
    maxAgeMs = 30_000,
  }: ErrorClientOptions["history"] = {}) {
    const isAge = maxAgeMs === null || (Number.isFinite(maxAgeMs) && maxAgeMs >= 0);
    if (!Number.isSafeInteger(maxEntries) || maxEntries < 0 || !isAge) {
      throw new TypeError("invalid_history_config");
    }
    this.isKept = enabled;
    this.#maxEntries = maxEntries;
    this.#maxAgeMs = maxAgeMs ?? Number.POSITIVE_INFINITY;
  }

  get runtime() {
    return { id: this.#runtimeId, sequence: this.#sequence };
  }

  get stats() {
    return {
      historyEntries: this.#items.length - this.#first,
      historyEvicted: this.#evicted,
    };
  }

  nextSequence(): number {
    if (this.#sequence >= Number.MAX_SAFE_INTEGER) {
      this.#runtimeId = id();
      this.#sequence = 0;
      this.clear();
    }
    return ++this.#sequence;
  }

  add(item: HistoryItem): void {
    this.#items.push(item);
    this.prune(mono());
  }

  prune(now: number): void {
    const isOld = (item: HistoryItem | undefined) =>
      item !== undefined && now - item.monotonicMs > this.#maxAgeMs;
    let first = this.#first;
    while (isOld(this.#items[first])) first++;
    first = Math.max(first, this.#items.length - this.#maxEntries);
    this.#evicted += first - this.#first;
    this.#first = first;
    // Moving all that stays for each one that goes would cost more than making it.
    if (first < prunedAtOnce) return;
    this.#items.splice(0, first);
    this.#first = 0;
  }

  retained(isWanted = true): RetainedHistory {
    return {
      enabled: this.isKept,
      sinceUnixNano: this.#since,
      evictedCount: this.#evicted,
      items: isWanted ? this.#items.slice(this.#first) : [],
    };
  }

  clear(): void {
    this.#items = [];
    this.#first = 0;
    this.#evicted = 0;
    this.#since = nano();
  }
}
