/*
 * Queues error reports, each as a file and as an entry in memory, and sends them one by one to a
 * single collector. Starting up reads the files back into the queue, and every new report is
 * written before it is queued. A timer, a flush or the shutdown then starts a round that goes from
 * the oldest entry to the newest and removes each one after it was accepted. Limits on age, number
 * and size push out the oldest first. When the disk fails, the same queue goes on without files.
 */
import { createHash, randomUUID } from "node:crypto";
import {
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { type ExportResult, ExportResultCode } from "@opentelemetry/core";
import { resourceFromAttributes } from "@opentelemetry/resources";
import type { LogRecordProcessor, ReadableLogRecord } from "@opentelemetry/sdk-logs";
import { dayMs } from "@/lib/durations";
import { isRecord } from "@/lib/is-record";

/**
 * Five records of the full 2 MiB fill these 10 MiB exactly; a sixth makes 12 MiB and pushes out
 * the oldest.
 */
export const MAX_BYTES = 10 * 1024 * 1024;
export const MAX_RECORD_BYTES = 2 * 1024 * 1024;
export const MAX_ENTRIES = 200;
export const MAX_AGE_MS = dayMs;

const drainEveryMs = 5000;
const exportTimeoutMs = 10_000;

/** "1700000000000-<uuid>.json": in order of their names, the oldest come first. */
const recordName = /^\d{13}-[\da-f-]{36}\.json$/;
/**
 * What is left when the program dies between writing a file and renaming it.
 */
const leftoverName = /^\d{13}-[\da-f-]{36}\.json\.tmp$/;

type FileOutboxEntry = {
  readonly file: string;
  readonly bytes: number;
  readonly created: number;
  readonly record: ReadableLogRecord;
};

/**
 * The field failed counts failed steps, not lost reports: a record refused in two rounds adds two
 * and stays queued. The field persisted counts files written since this start, not those found on
 * the disk.
 */
export type FileOutboxSnapshot = {
  readonly persisted: number;
  readonly delivered: number;
  readonly failed: number;
  readonly dropped: number;
  readonly queued: number;
  readonly bytes: number;
  readonly persistent: boolean;
};

export type RecordExporter = {
  export(records: ReadableLogRecord[], done: (result: ExportResult) => void): void;
  shutdown(): Promise<void>;
};

/**
 * Reduces the record to plain data. The resource keeps only its attributes, from which recordFrom
 * builds a new one.
 */
function contentOf(record: ReadableLogRecord): string {
  const { hrTime, hrTimeObserved, spanContext, resource, droppedAttributesCount } = record;
  const { severityNumber, severityText, body, eventName, attributes } = record;
  const { name, version, schemaUrl } = record.instrumentationScope;
  return JSON.stringify({
    hrTime,
    hrTimeObserved,
    spanContext: spanContext && {
      traceId: spanContext.traceId,
      spanId: spanContext.spanId,
      traceFlags: spanContext.traceFlags,
    },
    severityNumber,
    severityText,
    body,
    eventName,
    resource: { attributes: resource.attributes },
    instrumentationScope: { name, version, schemaUrl },
    attributes,
    droppedAttributesCount,
  });
}

/** The record as it is sent: made anew from what the file holds. Fails for anything else. */
function recordFrom(content: string): ReadableLogRecord {
  const saved: unknown = JSON.parse(content);
  const isComplete =
    isRecord(saved) &&
    Array.isArray(saved.hrTime) &&
    saved.hrTime.length === 2 &&
    Array.isArray(saved.hrTimeObserved) &&
    typeof saved.body === "string" &&
    isRecord(saved.attributes) &&
    isRecord(saved.resource) &&
    isRecord(saved.resource.attributes) &&
    isRecord(saved.instrumentationScope) &&
    !!saved.instrumentationScope.name;
  if (!isComplete) throw new Error("not a saved record");
  const record = saved as unknown as ReadableLogRecord;
  // Parsing gives a plain object without the methods of a resource, so a real one is built from
  // its attributes.
  return { ...record, resource: resourceFromAttributes(record.resource.attributes) };
}

function discard(temporary: string): void {
  try {
    rmSync(temporary, { force: true });
  } catch {
    // The next start deletes it.
  }
}

/**
 * Keeps each error report in a file of its own until the collector has it: on the disk when the
 * capture returns, so that it outlives the crash that it tells of. One program uses the folder.
 */
class FileOutbox implements LogRecordProcessor {
  readonly #folder: string;
  readonly #exporter: RecordExporter;
  readonly #onLoss: () => void;
  #entries: FileOutboxEntry[] = [];
  readonly #counts = { persisted: 0, delivered: 0, failed: 0, dropped: 0 };
  #isWritable = true;
  #isStopped = false;
  #drain: Promise<void> | null = null;
  readonly #timer: NodeJS.Timeout;

  constructor(folder: string, exporter: RecordExporter, onLoss: () => void) {
    this.#folder = folder;
    this.#exporter = exporter;
    this.#onLoss = onLoss;
    try {
      mkdirSync(folder, { recursive: true, mode: 0o700 });
      // Sorting puts the oldest first, the order that #prune and #send rely on; new reports are
      // added at the end.
      for (const name of readdirSync(folder).sort()) this.#find(name);
    } catch {
      this.#stopWriting();
    }
    this.#prune();
    this.#timer = setInterval(() => void this.forceFlush(), drainEveryMs);
    // Without this the timer alone would keep the process running.
    this.#timer.unref();
  }

  onEmit(emitted: ReadableLogRecord): void {
    if (this.#isStopped) return;
    let temporary: string | undefined;
    try {
      const content = contentOf(emitted);
      const bytes = Buffer.byteLength(content);
      if (bytes > MAX_RECORD_BYTES) {
        this.#lose();
        return;
      }
      const created = Date.now();
      const file = `${created}-${randomUUID()}.json`;
      temporary = this.#pathOf(`${file}.tmp`);
      if (this.#isWritable) this.#write(file, temporary, content);
      // The entry is parsed back from its own JSON, so what is sent now equals what a restart
      // would read. It is queued even if #write has just failed, and then lives in memory only.
      this.#entries.push({ file, bytes, created, record: recordFrom(content) });
      this.#prune();
    } catch {
      this.#counts.failed++;
      this.#lose();
      if (temporary) discard(temporary);
    }
  }

  /** Sends what is there, or waits for whoever does. */
  forceFlush(): Promise<void> {
    // One round at a time: a timer tick or a flush during a slow round gets the promise of that
    // round, so no record is sent twice side by side.
    this.#drain ??= this.#send().finally(() => {
      this.#drain = null;
    });
    return this.#drain;
  }

  async shutdown(): Promise<void> {
    // Set first, so that no report can join the queue during the last round.
    this.#isStopped = true;
    clearInterval(this.#timer);
    await this.forceFlush();
    await this.#exporter.shutdown();
  }

  snapshot(): FileOutboxSnapshot {
    return {
      ...this.#counts,
      queued: this.#entries.length,
      bytes: this.#bytes(),
      persistent: this.#isWritable,
    };
  }

  readonly #pathOf = (file: string) => join(this.#folder, file);
  readonly #bytes = () => this.#entries.reduce((sum, { bytes }) => sum + bytes, 0);

  #lose(): void {
    this.#counts.dropped++;
    this.#onLoss();
  }

  /** From here on records live in memory only. */
  #stopWriting(): void {
    this.#isWritable = false;
    this.#counts.failed++;
    this.#onLoss();
  }

  /** Takes over a file of an earlier start. */
  #find(file: string): void {
    if (leftoverName.test(file)) {
      // Outside the try below on purpose of control flow: a failure here reaches the constructor,
      // which stops using the disk.
      rmSync(this.#pathOf(file));
      this.#lose();
      return;
    }
    if (!recordName.test(file)) return;
    try {
      const { size: bytes } = statSync(this.#pathOf(file));
      // The size is checked before the content is read, so a huge file is never loaded.
      if (bytes > MAX_RECORD_BYTES) throw new Error("too large");
      const record = recordFrom(readFileSync(this.#pathOf(file), "utf8"));
      // The first 13 characters are the time of the report: "1700000000000-..." gives
      // 1700000000000. Its age therefore counts on across restarts.
      this.#entries.push({ file, bytes, created: Number(file.slice(0, 13)), record });
    } catch {
      this.#delete(file);
      this.#lose();
    }
  }

  #write(file: string, temporary: string, content: string): void {
    try {
      writeFileSync(temporary, content, { mode: 0o600 });
      // The final name appears only once the content is written, so a crash during the write
      // leaves a .tmp file and not half a record under a valid name.
      renameSync(temporary, this.#pathOf(file));
      this.#counts.persisted++;
    } catch {
      // One failed write ends writing for good, since nothing sets #isWritable back. The caller
      // still queues this record.
      this.#stopWriting();
      discard(temporary);
    }
  }

  #delete(file: string): void {
    try {
      rmSync(this.#pathOf(file), { force: true });
    } catch {
      this.#counts.failed++;
    }
  }

  #remove(entry: FileOutboxEntry): void {
    this.#delete(entry.file);
    this.#entries = this.#entries.filter((other) => other !== entry);
  }

  #prune(): void {
    // The first entry is read anew in each turn, because #remove replaces the array. The loop ends
    // when the oldest is young enough and both totals fit, or when nothing is left.
    for (let [oldest] = this.#entries; oldest; [oldest] = this.#entries) {
      const isOld = Date.now() - oldest.created > MAX_AGE_MS;
      if (!isOld && this.#entries.length <= MAX_ENTRIES && this.#bytes() <= MAX_BYTES) return;
      this.#remove(oldest);
      this.#lose();
    }
  }

  async #send(): Promise<void> {
    this.#prune();
    // Goes through a copy, as the queue changes during the waits. Reports that arrive meanwhile
    // are left for the next round.
    for (const entry of [...this.#entries]) {
      // A new report may have pushed this one out of the queue while an earlier one was being
      // sent.
      if (!this.#entries.includes(entry)) continue;
      if (!(await this.#export(entry.record))) {
        // Those behind it would fare no better now.
        this.#counts.failed++;
        return;
      }
      // Removed only after the collector accepted it; a crash just before this line means that the
      // record is sent again after the restart.
      this.#remove(entry);
      this.#counts.delivered++;
    }
  }

  #export(record: ReadableLogRecord): Promise<boolean> {
    return new Promise((resolve) => {
      // No answer within ten seconds counts as a refusal. A later answer changes nothing, because
      // a promise settles once, and the record stays queued.
      const timer = setTimeout(() => resolve(false), exportTimeoutMs);
      timer.unref();
      const end = (isAccepted: boolean) => {
        clearTimeout(timer);
        resolve(isAccepted);
      };
      try {
        this.#exporter.export([record], ({ code }) => end(code === ExportResultCode.SUCCESS));
      } catch {
        end(false);
      }
    });
  }
}

/** Records for one collector never reach another: each has a folder of its own. */
export function createErrorOutbox(
  directory: string,
  collector: string,
  exporter: RecordExporter,
  onLoss: () => void,
): { readonly processor: LogRecordProcessor; snapshot(): FileOutboxSnapshot } {
  // The hash turns any address into 64 characters that fit a folder name, and the same address
  // finds its folder again after a restart.
  const folder = createHash("sha256").update(collector).digest("hex");
  const outbox = new FileOutbox(join(directory, folder), exporter, onLoss);
  return { processor: outbox, snapshot: () => outbox.snapshot() };
}
