/*
 * Stores each emitted log record as a database row and deletes the row once the collector has
 * accepted or finally refused it. A record is encoded, written by a tracked promise, then claimed
 * in a batch by a run that decodes, exports and finishes it. One run goes at a time, and timer,
 * events and new rows join it. Records that can't be encoded or stored skip the database and get a
 * single direct export. Stopping ends new work but leaves the store open, which shutdown needs for
 * its last flush.
 */
import { type ExportResult, ExportResultCode } from "@opentelemetry/core";
import type {
  LogRecordExporter,
  LogRecordProcessor,
  ReadableLogRecord,
} from "@opentelemetry/sdk-logs";
import { dayMs } from "@/lib/durations";
import { utf8Bytes } from "@/lib/telemetry/bytes";
import { isRefusal } from "../collector";
import { id } from "../errors/measures";
import { outboxDatabaseName } from "./outbox-databases";
import { type ErrorOutboxEntry, ErrorOutboxStore } from "./outbox-store";
import { decodeErrorOutboxRecord, encodeErrorOutboxRecord } from "./record-codec";

export type ErrorOutboxOptions = {
  readonly name: string;
  readonly maxBytes: number;
  readonly maxEntries: number;
  readonly maxAgeMs: number;
};

/**
 * The entries, bytes and age describe the database, which other pages may share. The counters
 * cover only this processor since it was built.
 */
export type ErrorOutboxStats = {
  readonly entries: number;
  readonly bytes: number;
  readonly oldestAgeMs: number;
  readonly exportAttempts: number;
  readonly accepted: number;
  readonly rejected: number;
  readonly retried: number;
  readonly persisted: number;
  readonly evicted: number;
  readonly expired: number;
  readonly invalid: number;
  readonly bypassed: number;
  readonly unpersistedLost: number;
  readonly storageFailures: number;
  readonly lastAcceptedAt?: number;
};

const kickEveryMs = 1000;
const exportTimeoutMs = 12_000;
const maxInFlight = 4;
/**
 * Rows an unforced run may take before it stops asking for more. It is checked between batches, so
 * the last batch can go past it.
 */
const maxDrained = 32;

export function errorOutboxOptions(
  options: Pick<ErrorOutboxOptions, "name"> & Partial<ErrorOutboxOptions>,
): ErrorOutboxOptions {
  // The defaults are 10 MiB (10,485,760 bytes), 1000 rows and one day. Zero, fractions and
  // infinity are refused below.
  const { name, maxBytes = 10 * 1024 * 1024, maxEntries = 1000, maxAgeMs = dayMs } = options;
  const areLimits = [maxBytes, maxEntries, maxAgeMs].every(
    (limit) => Number.isSafeInteger(limit) && limit > 0,
  );
  if (!areLimits || typeof name !== "string" || !/^[\w.-]{1,100}$/.test(name)) {
    throw new TypeError("invalid_outbox_options");
  }
  return { name, maxBytes, maxEntries, maxAgeMs };
}

export type ExportVerdict = "accepted" | "rejected" | "retry";

/** The HTTP status of a failed export, as the exporter tells it. */
function statusOf(error: unknown): number {
  // Wrapping with Object lets a missing error be destructured too; it ends up as status 0.
  const { code, message } = Object(error) as { code?: unknown; message?: unknown };
  if (typeof code === "number" && code >= 400) return code;
  // A message ending in "status 413" gives 413. Any other wording gives 0.
  const told = /^Fetch request failed with non-retryable status (\d{3})$/.exec(String(message));
  return Number(told?.[1] ?? 0);
}

/** Only what the collector will never take is given up. */
export function classifyExportResult({ code, error }: ExportResult): ExportVerdict {
  if (code === ExportResultCode.SUCCESS) return "accepted";
  return isRefusal(statusOf(error)) ? "rejected" : "retry";
}

/**
 * Keeps error reports in the page's database until the collector has them, through reloads and bad
 * lines. What finds no room there is sent once, at once.
 */
export class ErrorOutboxProcessor implements LogRecordProcessor {
  /**
   * Marks the rows this processor has claimed, so that it finishes only its own.
   */
  readonly #owner = id();
  readonly #exporter: LogRecordExporter;
  readonly #limits: ErrorOutboxOptions;
  readonly #onReport: (code: string) => void;
  readonly #store: Promise<ErrorOutboxStore>;
  readonly #timer: ReturnType<typeof setInterval>;
  /** Records on their way into the database. */
  readonly #writes = new Set<Promise<void>>();
  /**
   * Encoded size of the records still being written. The store can't count these yet, so onEmit
   * limits them itself.
   */
  #pendingBytes = 0;
  /** Rows that the last look found, an earlier page's too, and left for later. */
  #waiting = 0;
  #inFlight = 0;
  #running: Promise<void> | null = null;
  #isStopped = false;
  #hasStorageFailed = false;
  #isReporting = false;
  #end: Promise<void> | null = null;
  readonly #counts = {
    exportAttempts: 0,
    accepted: 0,
    rejected: 0,
    retried: 0,
    persisted: 0,
    evicted: 0,
    expired: 0,
    invalid: 0,
    bypassed: 0,
    unpersistedLost: 0,
    storageFailures: 0,
  };
  #lastAcceptedAt: number | undefined;

  constructor(
    exporter: LogRecordExporter,
    url: string,
    options: Parameters<typeof errorOutboxOptions>[0],
    onReport: (code: string) => void,
  ) {
    this.#exporter = exporter;
    this.#limits = errorOutboxOptions(options);
    this.#onReport = onReport;
    // The name needs an asynchronous digest, so records can arrive before the store exists; their
    // writes wait for this promise. If it fails, the handler below reports it, and later awaits
    // still reject.
    this.#store = outboxDatabaseName(this.#limits.name, url).then(
      (name) => new ErrorOutboxStore(name, this.#limits),
    );
    this.#store.catch(() => this.#report("outbox_unavailable"));
    globalThis.addEventListener?.("online", this.#onOnline);
    globalThis.document?.addEventListener("visibilitychange", this.#onVisibility);
    globalThis.addEventListener?.("pagehide", this.#onLeaving);
    this.#timer = setInterval(() => void this.kick(), kickEveryMs);
    void this.kick();
  }

  onEmit(record: ReadableLogRecord): void {
    // A record emitted while the failure listener runs is dropped. Otherwise a listener that logs
    // its failures could feed the outbox without end.
    if (this.#isStopped || this.#isReporting) return;
    let payload: string;
    try {
      payload = encodeErrorOutboxRecord(record);
    } catch {
      this.#report("outbox_encode_failed");
      void this.#fallback(record);
      return;
    }
    const bytes = utf8Bytes(payload);
    const { maxBytes, maxEntries, maxAgeMs } = this.#limits;
    // Bounds memory while the disk is slow. With a limit of 100 bytes and 70 pending, a record of
    // 40 goes out directly instead of queueing.
    if (this.#pendingBytes + bytes > maxBytes || this.#writes.size >= maxEntries) {
      this.#bypass(record);
      return;
    }
    const created = Date.now();
    const expires = created + maxAgeMs;
    const entry = { id: id(), payload, bytes, created, expires, next: 0, attempts: 0 };
    this.#pendingBytes += bytes;
    // The callback runs only after this assignment, so it can refer to the promise it removes. A
    // persist handles its own failures, so these promises don't reject.
    const write = this.#persist(entry, record).finally(() => {
      this.#writes.delete(write);
      this.#pendingBytes -= bytes;
    });
    this.#writes.add(write);
  }

  /** Sends what is due, or joins whoever does. */
  kick(isForced = false): Promise<void> {
    if (this.#isStopped) return Promise.resolve();
    return this.#drain(isForced);
  }

  /** Waits until all that was reported is on the disk; fails when that ever failed. */
  async flushStorage(): Promise<void> {
    // Covers the writes known at this moment; a record emitted during the wait isn't included.
    await Promise.all(this.#writes);
    if (this.#hasStorageFailed) throw new Error("outbox_storage_failed");
  }

  async stats(): Promise<ErrorOutboxStats> {
    // Waiting first puts pending records into the figures. It also means that this rejects after
    // any storage failure.
    await this.flushStorage();
    const stored = await (await this.#store).stats();
    return { ...stored, ...this.#counts, lastAcceptedAt: this.#lastAcceptedAt };
  }

  async clear(): Promise<void> {
    await Promise.all(this.#writes);
    await (await this.#store).clear();
  }

  /** Gives what waits here to another outbox, which sends it. */
  async moveTo(other: ErrorOutboxProcessor): Promise<void> {
    await Promise.all(this.#writes);
    // Rows of a run in progress are claimed, so it has to finish before they can be moved or
    // counted as waiting.
    await this.#running;
    // Mostly there is nothing, and the disk has better to do.
    if (this.#counts.persisted + this.#counts.retried + this.#waiting === 0) return;
    const [from, to] = await Promise.all([this.#store, other.#store]);
    for (;;) {
      // The claim is forced, so rows still waiting for their retry time move as well.
      const { entries } = await from.claim(this.#owner, true);
      if (entries.length === 0) break;
      // Owner and lease are left out, because the claim of this outbox means nothing in the other.
      // A put that throws ends the move before finish, so the rows of that batch are not deleted
      // here.
      for (const { owner: _owner, lease: _lease, ...row } of entries) await to.put(row);
      await from.finish(entries, this.#owner, true);
    }
    void other.kick();
  }

  async forceFlush(): Promise<void> {
    await this.flushStorage();
    // A drain would merely join a run already going, perhaps an unforced one. Waiting for it first
    // lets the next line start a forced run.
    await this.#running;
    // Calls the drain directly because kick does nothing once stopped, and shutdown stops before
    // it flushes.
    await this.#drain(true);
    await this.#exporter.forceFlush();
  }

  stop(): void {
    // A run in progress continues, and rows can still be moved out afterwards.
    this.#isStopped = true;
    clearInterval(this.#timer);
    globalThis.removeEventListener?.("online", this.#onOnline);
    globalThis.document?.removeEventListener("visibilitychange", this.#onVisibility);
    globalThis.removeEventListener?.("pagehide", this.#onLeaving);
  }

  shutdown(): Promise<void> {
    this.stop();
    this.#end ??= this.#close();
    return this.#end;
  }

  async #close(): Promise<void> {
    // The flush rejects if storage ever failed. The nested finally blocks still shut down the
    // exporter and then close the store, and the caller still gets the rejection.
    try {
      await this.forceFlush();
    } finally {
      try {
        await this.#exporter.shutdown();
      } finally {
        (await this.#store).close();
      }
    }
  }

  readonly #onOnline = () => void this.kick();
  readonly #onVisibility = () => {
    // A hidden page may never come back, so rows that wait for a retry are tried now too.
    if (document.visibilityState === "hidden") void this.kick(true);
  };

  readonly #onLeaving = () => {
    // Nobody is left who could be told of a failure.
    this.#store.then((store) => store.leave()).catch(() => {});
  };

  #report(code: string): void {
    if (this.#isReporting) return;
    this.#isReporting = true;
    try {
      this.#onReport(code);
    } catch {
      // Who listens for failures must not make new ones.
    } finally {
      this.#isReporting = false;
    }
  }

  #bypass(record: ReadableLogRecord): void {
    this.#counts.bypassed++;
    this.#report("outbox_capacity_bypass");
    void this.#fallback(record);
  }

  async #persist(entry: ErrorOutboxEntry, record: ReadableLogRecord): Promise<void> {
    try {
      const { stored, evicted } = await (await this.#store).put(entry);
      if (evicted > 0) {
        this.#counts.evicted += evicted;
        this.#report("outbox_evicted");
      }
      // The write ends here without waiting for the direct export, so flushStorage doesn't wait
      // for it either.
      if (!stored) return this.#bypass(record);
      this.#counts.persisted++;
      void this.kick();
    } catch {
      this.#counts.storageFailures++;
      this.#hasStorageFailed = true;
      this.#report("outbox_storage_failed");
      void this.#fallback(record);
    }
  }

  /** The only chance of a record that couldn't be stored. */
  async #fallback(record: ReadableLogRecord): Promise<void> {
    // A retry verdict counts as a loss too, since no row is left to try again.
    if ((await this.#send([record])) === "accepted") return;
    this.#counts.unpersistedLost++;
    this.#report("outbox_unpersisted_export_failed");
  }

  async #send(records: ReadableLogRecord[]): Promise<ExportVerdict> {
    // Runs and direct exports share these slots. When all four are taken nothing is sent and no
    // counter moves: stored rows stay for later, a direct record is lost.
    if (this.#inFlight >= maxInFlight) {
      this.#report("outbox_export_busy");
      return "retry";
    }
    this.#counts.exportAttempts++;
    this.#inFlight++;
    const verdict = await new Promise<ExportVerdict>((resolve) => {
      // An exporter that never calls back would hold its slot and the run forever. After 12
      // seconds the records count as failed, and a later answer changes nothing.
      const timer = setTimeout(() => resolve("retry"), exportTimeoutMs);
      const settle = (answer: ExportVerdict) => {
        clearTimeout(timer);
        resolve(answer);
      };
      try {
        this.#exporter.export(records, (result) => settle(classifyExportResult(result)));
      } catch {
        settle("retry");
      }
    });
    this.#inFlight--;
    // Counts records, not requests: a rejected batch of five adds five here but one to the
    // attempts.
    this.#counts[verdict === "retry" ? "retried" : verdict] += records.length;
    if (verdict === "accepted") this.#lastAcceptedAt = Date.now();
    return verdict;
  }

  #drain(isForced: boolean): Promise<void> {
    // A forced call that finds a run going joins it as it is. Failures are reported, not thrown,
    // so callers can ignore the promise.
    this.#running ??= this.#run(isForced)
      .catch(() => this.#report("outbox_retry_failed"))
      .finally(() => {
        this.#running = null;
      });
    return this.#running;
  }

  async #run(isForced: boolean): Promise<void> {
    const store = await this.#store;
    let allowed = isForced ? this.#limits.maxEntries : maxDrained;
    while (allowed > 0) {
      const { entries, expired, waiting } = await store.claim(this.#owner, isForced);
      this.#waiting = waiting;
      if (expired > 0) {
        this.#counts.expired += expired;
        this.#report("outbox_expired");
      }
      if (entries.length === 0) return;
      allowed -= entries.length;
      const verdict = await this.#sendRows(store, entries);
      if (verdict === "rejected") this.#report("outbox_export_rejected");
      // A null verdict, where no row of the batch could be read, goes on to the next batch just
      // like an accepted or rejected one.
      if (verdict !== "retry") continue;
      this.#report("outbox_export_failed");
      // After a failed batch the rest would probably fail too, so it waits for a later kick.
      return;
    }
  }

  async #sendRows(
    store: ErrorOutboxStore,
    entries: readonly ErrorOutboxEntry[],
  ): Promise<ExportVerdict | null> {
    const readable: ErrorOutboxEntry[] = [];
    const records: ReadableLogRecord[] = [];
    for (const entry of entries) {
      try {
        records.push(decodeErrorOutboxRecord(entry.payload));
        readable.push(entry);
      } catch {
        // An unreadable row is deleted at once, or it would come back with every claim and fail
        // again.
        await store.finish([entry], this.#owner, true);
        this.#counts.invalid++;
        this.#report("outbox_invalid_record");
      }
    }
    if (records.length === 0) return null;
    const verdict = await this.#send(records);
    // Accepted and rejected rows are both deleted; only a retry puts them back for later.
    await store.finish(readable, this.#owner, verdict !== "retry");
    return verdict;
  }
}
