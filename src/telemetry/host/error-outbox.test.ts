/*
 * Checks the error outbox against a real temporary folder, with a fake clock and an exporter that
 * answers at once. The folder, the answer, the list of sent records and the loss callback are
 * shared by the tests and reset before each. Opening a second outbox on the same folder plays a
 * restart. The periodic rounds run only when a test moves the clock.
 */
import { mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { LoggerProvider, type ReadableLogRecord } from "@opentelemetry/sdk-logs";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createErrorOutbox, MAX_AGE_MS, MAX_RECORD_BYTES } from "./error-outbox";

let directory: string;
/**
 * The code that the exporter reports: 0 is success and 1 is failure. It is read at each export, so
 * a test can change it midway.
 */
let answer: number;
let sent: ReadableLogRecord[];
const onLoss = vi.fn();
beforeEach(() => {
  // A fixed time of 13 digits, the length that the outbox expects at the start of a file name.
  vi.useFakeTimers({ now: 1_700_000_000_000 });
  directory = mkdtempSync(join(tmpdir(), "ulmera-outbox-"));
  [answer, sent] = [0, []];
  onLoss.mockClear();
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(directory, { recursive: true, force: true });
});

function open(collector = "https://example.org/telemetry") {
  const exporter = {
    export([record]: ReadableLogRecord[], done: (result: { code: number }) => void) {
      if (record) sent.push(record);
      done({ code: answer });
    },
    shutdown: async () => {},
  };
  const { processor, snapshot } = createErrorOutbox(directory, collector, exporter, onLoss);
  const logger = new LoggerProvider({ processors: [processor] }).getLogger("errors", "1");
  return { processor, snapshot, report: (body: string) => logger.emit({ body }) };
}
/**
 * Takes the first folder it finds, so it is right only while a single collector has been opened.
 */
const folder = () => join(directory, readdirSync(directory)[0] ?? "");
const files = () => readdirSync(folder());
const bodies = () => sent.map(({ body }) => body);

test("a report is on the disk at once, and leaves after a restart, the oldest first", async () => {
  const crashed = open();
  crashed.report("first");
  // Gives the second file a later time in its name; within one millisecond the random part would
  // decide the order.
  vi.advanceTimersByTime(1);
  crashed.report("second");
  expect(files()).toHaveLength(2);
  expect(statSync(folder()).mode & 0o777).toBe(0o700);
  expect(statSync(join(folder(), files()[0] ?? "")).mode & 0o777).toBe(0o600);

  const next = open();
  await next.processor.forceFlush();
  expect(bodies()).toEqual(["first", "second"]);
  expect(sent[0]?.instrumentationScope).toMatchObject({ name: "errors", version: "1" });
  expect(files()).toEqual([]);
  expect(next.snapshot()).toMatchObject({ delivered: 2, queued: 0, dropped: 0 });
});

test("while the collector refuses, each round offers only the oldest", async () => {
  const outbox = open();
  answer = 1;
  for (const body of ["a", "b"]) outbox.report(body);
  // Rounds run at 5000 and 10000 ms, and each stops at the refused "a". Only the round at 15000 ms
  // gets past it and reaches "b".
  await vi.advanceTimersByTimeAsync(10_000);
  expect(bodies()).toEqual(["a", "a"]);
  answer = 0;
  await vi.advanceTimersByTimeAsync(5000);
  expect(bodies()).toEqual(["a", "a", "a", "b"]);
  // Records of one collector never reach another.
  outbox.report("c");
  await open("https://other.example").processor.forceFlush();
  expect(bodies()).not.toContain("c");
});

test("what is broken, too large, too old or too much is dropped and counted", async () => {
  open().report("good");
  const name = (time: number) => `${time}-0af76519-16cd-43dd-8448-eb211c80319c.json`;
  const put = (file: string, content: string) => writeFileSync(join(folder(), file), content);
  put(name(1_700_000_000_001), "not json");
  // Valid JSON, but without a body, so it is refused like the broken one.
  put(name(1_700_000_000_002), '{"hrTime":[1,2],"hrTimeObserved":[1,2]}');
  put(`${name(1_700_000_000_003)}.tmp`, "half");
  put("notes.txt", "mine");
  const outbox = open();
  // Two bad records and one half-written file make three losses. "notes.txt" fits neither name
  // pattern, so it stays on the disk beside "good".
  expect(outbox.snapshot()).toMatchObject({ queued: 1, dropped: 3, persistent: true });
  expect(onLoss).toHaveBeenCalledTimes(3);
  expect(files()).toHaveLength(2);

  // The body alone fills the limit, and the JSON around it goes over.
  outbox.report("x".repeat(MAX_RECORD_BYTES));
  expect(outbox.snapshot()).toMatchObject({ queued: 1, dropped: 4 });
  // With "good" there are 201 entries, one too many, so the oldest goes and the count rises from 4
  // to 5.
  for (let count = 0; count < 200; count++) outbox.report("many");
  expect(outbox.snapshot()).toMatchObject({ queued: 200, dropped: 5 });
  answer = 1;
  // The age now equals the limit, which is not yet too old. The round 5000 ms later finds all 200
  // past it, and 5 + 200 gives 205.
  vi.setSystemTime(Date.now() + MAX_AGE_MS);
  await vi.advanceTimersByTimeAsync(5000);
  expect(outbox.snapshot()).toMatchObject({ queued: 0, dropped: 205 });
});

test("without a disk reports are sent from memory, and after the end none is taken", async () => {
  // A plain file in the place of the directory makes mkdir fail: that is the one failure counted
  // below.
  writeFileSync(join(directory, "file"), "");
  const exporter = {
    export([record]: ReadableLogRecord[], done: (result: { code: number }) => void) {
      if (record) sent.push(record);
      done({ code: 0 });
    },
    shutdown: async () => {},
  };
  const { processor, snapshot } = createErrorOutbox(join(directory, "file"), "c", exporter, onLoss);
  const logger = new LoggerProvider({ processors: [processor] }).getLogger("errors");
  logger.emit({ body: "kept" });
  expect(snapshot()).toMatchObject({ persistent: false, failed: 1, queued: 1, persisted: 0 });
  await processor.shutdown();
  // Ignored after shutdown without being counted as dropped.
  logger.emit({ body: "late" });
  expect(bodies()).toEqual(["kept"]);
  expect(snapshot()).toMatchObject({ queued: 0, dropped: 0 });
});
