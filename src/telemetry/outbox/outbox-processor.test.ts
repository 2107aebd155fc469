// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import type { ExportResult } from "@opentelemetry/core";
import { LoggerProvider, type ReadableLogRecord } from "@opentelemetry/sdk-logs";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { deleteErrorOutboxDatabases } from "./outbox-databases";
import { classifyExportResult, ErrorOutboxProcessor } from "./outbox-processor";
import { decodeErrorOutboxRecord, encodeErrorOutboxRecord } from "./record-codec";

/**
 * Code 1 is a failed export, and the message has exactly the wording that the outbox parses for an
 * HTTP status.
 */
const refused = (status: number): ExportResult => ({
  code: 1,
  error: new Error(`Fetch request failed with non-retryable status ${status}`),
});

/**
 * What the fake exporter answers. With null it never calls back, so an export stays in flight.
 */
let answer: ExportResult | null;
let sent: ReadableLogRecord[][];
let reports: string[];
let outbox: ErrorOutboxProcessor;
let count = 0;
beforeEach(() => {
  [answer, sent, reports] = [{ code: 0 }, [], []];
  // The databases live on between tests, so a new number for each test keeps one from finding the
  // rows of another.
  outbox = open(`outbox-${++count}`);
});
afterEach(() => outbox.stop());

/**
 * Opening the same name twice stands for a reload: the second processor has fresh counters but
 * finds the same database.
 */
function open(name: string, limits = {}) {
  const exporter = {
    export(records: ReadableLogRecord[], done: (result: ExportResult) => void) {
      // Records are noted before the answer, so a test can see an export that failed or is still
      // pending.
      sent.push(records);
      if (answer) done(answer);
    },
    shutdown: async () => {},
    forceFlush: async () => {},
  };
  const options = { name, maxEntries: 200, ...limits };
  return new ErrorOutboxProcessor(exporter, "/telemetry/v1/logs", options, (code) =>
    reports.push(code),
  );
}
const emit = (to: ErrorOutboxProcessor, body: string) =>
  new LoggerProvider({ processors: [to] })
    .getLogger("errors", "1")
    .emit({ body, eventName: "exception" });
const bodies = () => sent.flat().map(({ body }) => body);

test("a report outlives the page that couldn't send it", async () => {
  answer = { code: 1 };
  emit(outbox, "broken");
  await outbox.flushStorage();
  await vi.waitFor(() => expect(reports).toContain("outbox_export_failed"));
  outbox.stop();

  answer = { code: 0 };
  sent = [];
  const next = open(`outbox-${count}`);
  // A forced flush also takes a row whose retry time hasn't come, so the test needn't wait out the
  // delay.
  await next.forceFlush();
  expect(bodies()).toEqual(["broken"]);
  expect(sent[0]?.[0]).toMatchObject({
    eventName: "exception",
    instrumentationScope: { name: "errors", version: "1" },
  });
  // The counters belong to a processor, not to the database: the failed attempt of the first one
  // doesn't show here.
  expect(await next.stats()).toMatchObject({ entries: 0, accepted: 1 });
  next.stop();
});

test("a page that goes away leaves to the next one what it was sending, and its last words", async () => {
  answer = null;
  emit(outbox, "on its way");
  await vi.waitFor(() => expect(bodies()).toEqual(["on its way"]));
  // Leaving must release the row that is being sent, or the next page would find it still claimed.
  // The processor isn't stopped by it, so the record emitted afterwards is still stored.
  window.dispatchEvent(new Event("pagehide"));
  emit(outbox, "the last");
  await outbox.flushStorage();

  answer = { code: 0 };
  sent = [];
  const next = open(`outbox-${count}`);
  await next.forceFlush();
  expect(bodies()).toEqual(["on its way", "the last"]);
  next.stop();
});

test.each(["the same page", "the next page"])(
  "what waits in one outbox can move to another on %s, and leaves from there",
  async (page) => {
    answer = refused(503);
    emit(outbox, "before anybody signed in");
    await vi.waitFor(() => expect(reports).toContain("outbox_export_failed"));
    // Joins a run that is still going, so the failed row is back in the database before the outbox
    // stops.
    await outbox.kick();
    outbox.stop();
    // A new processor has persisted nothing itself. It moves the row only because its first look
    // at the database counted it as waiting.
    const last = page === "the same page" ? outbox : open(`outbox-${count}`);
    const next = open(`next-${count}`);
    await last.moveTo(next);
    expect((await last.stats()).entries).toBe(0);
    last.stop();

    answer = { code: 0 };
    sent = [];
    await next.forceFlush();
    expect(bodies()).toEqual(["before anybody signed in"]);
    next.stop();
  },
);

// A 413 is final: the row is deleted instead of kept for a retry, and the rejection is reported
// once.
test("what the collector will never take is given up, and the rest goes on", async () => {
  answer = refused(413);
  emit(outbox, "refused");
  await outbox.flushStorage();
  await vi.waitFor(async () =>
    expect(await outbox.stats()).toMatchObject({ rejected: 1, entries: 0 }),
  );
  expect(reports).toEqual(["outbox_export_rejected"]);
});

test("what finds no room is sent once, at once", async () => {
  // An encoded record is longer than 50 bytes even with a short body, so both records skip the
  // database. The first is accepted; the second meets a 503 and is lost, hence two bypassed and
  // one lost.
  const small = open(`small-${count}`, { maxBytes: 50 });
  emit(small, "too large for it");
  await vi.waitFor(() => expect(bodies()).toEqual(["too large for it"]));
  answer = refused(503);
  emit(small, "lost");
  await vi.waitFor(() => expect(reports).toContain("outbox_unpersisted_export_failed"));
  expect(await small.stats()).toMatchObject({ bypassed: 2, unpersistedLost: 1, entries: 0 });
  small.stop();
});

// The status may come from the message or from the code of the error. With neither, as in the last
// row, the export counts as worth another try.
test.each([
  [{ code: 0 }, "accepted"],
  [refused(400), "rejected"],
  [refused(503), "retry"],
  [{ code: 1, error: Object.assign(new Error(), { code: 429 }) }, "retry"],
  [{ code: 1, error: new Error("no line") }, "retry"],
])("an export that ends with %j is %s", (result, verdict) => {
  expect(classifyExportResult(result)).toBe(verdict);
});

test("only whole records are read back", () => {
  emit(outbox, "x");
  const record = {
    hrTime: [1, 2],
    hrTimeObserved: [1, 2],
    body: "x",
    attributes: { a: 1 },
    droppedAttributesCount: 0,
    resource: { attributes: { "service.name": "ulmera-web" } },
    instrumentationScope: { name: "errors" },
    spanContext: { traceId: "a".repeat(32), spanId: "b".repeat(16), traceFlags: 1 },
  } as unknown as ReadableLogRecord;
  const payload = encodeErrorOutboxRecord(record);
  expect(decodeErrorOutboxRecord(payload)).toMatchObject({
    body: "x",
    resource: { attributes: { "service.name": "ulmera-web" } },
    spanContext: { traceFlags: 1 },
  });
  // Each pair spoils one field of a valid payload: an unknown version, nanoseconds that reach a
  // full second, uppercase hex in an id, flags beyond one byte (256), and a body that isn't a
  // string.
  for (const [from, to] of [
    ['"version":1', '"version":2'],
    ['"hrTime":[1,2]', '"hrTime":[1,1000000000]'],
    ["aaaa", "AAAA"],
    ['"traceFlags":1', '"traceFlags":256'],
    ['"body":"x"', '"body":1'],
  ] as const) {
    expect(() => decodeErrorOutboxRecord(payload.replace(from, to))).toThrow(
      "outbox_invalid_record",
    );
  }
  expect(() => encodeErrorOutboxRecord({ ...record, body: 5 })).toThrow("string_body");
});

test("an outbox is deleted without its neighbours", async () => {
  // Two characters repeated 32 times give 64 hex digits, the length of a SHA-256 digest in a real
  // database name.
  const digits = "0f".repeat(32);
  const make = (name: string) =>
    new Promise<void>((resolve) => {
      const request = indexedDB.open(name);
      request.onsuccess = () => {
        // A connection left open would block the deletion, which counts as a failure there.
        request.result.close();
        resolve();
      };
    });
  // Both names begin like those of the outbox "gone", but what follows its dot isn't exactly 64
  // hex digits, so they must survive.
  const kept = [`skelwin.outbox.v1.gone.more.${digits}`, "skelwin.outbox.v1.gone.short"];
  for (const name of [`skelwin.outbox.v1.gone.${digits}`, ...kept]) await make(name);
  await deleteErrorOutboxDatabases("gone");
  const left = (await indexedDB.databases()).flatMap(({ name }) => name ?? []);
  // Databases of the earlier tests are still there; the filter leaves them out.
  expect(left.filter((name) => name.includes("gone")).sort()).toEqual(kept.sort());
});
