/*
 * Drives the error client through its public methods, with a fake logger that collects what would
 * be emitted. `start` builds a client from a few options, and `last` parses the JSON body of the
 * newest record, so the tests judge what is really written out. Time is faked, which lets the rate
 * limit and the age of history be tested by moving the clock. Much of the rest checks which calls
 * are refused while callbacks run, and what a record may still say when cleaning fails.
 */
import { ROOT_CONTEXT, trace } from "@opentelemetry/api";
import type { LogRecord } from "@opentelemetry/api-logs";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createClient } from "./error-client";
import type { AppDebugException } from "./records";
import type { ErrorClient, ErrorClientOptions } from "./types";

let records: LogRecord[];
beforeEach(() => {
  records = [];
  vi.useFakeTimers();
});
afterEach(() => vi.useRealTimers());

/**
 * Shared by the tests and not reset, but it looks up `records` on each call and so fills the array
 * that `beforeEach` has just made.
 */
const emit = vi.fn((record: LogRecord) => void records.push(record));
const start = (options: Partial<ErrorClientOptions> = {}): ErrorClient =>
  createClient({
    loggerProvider: { getLogger: () => ({ emit, enabled: () => true }) },
    ...options,
  });
/**
 * Parsing the body drops members that were undefined, as `JSON.stringify` leaves them out.
 */
const last = (): AppDebugException => JSON.parse(String(records.at(-1)?.body));
const reasonOf = (result: object) => (result as { reason?: string }).reason;

test("an error leaves with what led to it and how things stood", () => {
  const client = start();
  client.registerState("screen", { read: () => ({ chat: 5 }) });
  client.registerState("broken", {
    read() {
      throw new Error("no");
    },
  });
  client.addBreadcrumb("chat.opened", { id: 5 });
  client.recordState("screen");
  const span = { traceId: "0af7651916cd43dd8448eb211c80319c", spanId: "b7ad6b7169203331" };
  // `state` is given though undefined: the client asks whether the key is there, not what it
  // holds. Undefined isn't JSON, hence the `invalid_json` under `inline`.
  const result = client.captureException(new TypeError("it broke"), {
    groupKey: "messages.send",
    handled: true,
    state: undefined,
    context: trace.setSpanContext(ROOT_CONTEXT, { ...span, traceFlags: 1 }),
    attributes: { "app.tab.id": "t", "service.name": "mine", _x: 1 },
  });
  const record = last();
  expect(result).toEqual({ status: "emitted", eventId: record.eventId });
  // The sequence is 3 because history and errors share one counter: the breadcrumb took 1 and the
  // recorded state 2.
  expect(record).toMatchObject({
    runtime: { sequence: 3 },
    exception: { type: "TypeError", message: "it broke", mechanism: "manual", handled: true },
    trace: { ...span, traceFlags: 1, origin: "explicit" },
    state: {
      sources: [
        { name: "screen", status: "ok", value: { chat: 5 } },
        { name: "broken", status: "error", error: { code: "reader_failed", stage: "read" } },
      ],
      inline: { status: "error", error: { code: "invalid_json" } },
    },
    history: {
      items: [
        { kind: "breadcrumb", name: "chat.opened", data: { status: "ok", value: { id: 5 } } },
        { kind: "state", snapshot: { value: { chat: 5 } } },
      ],
    },
    diagnostics: [
      { code: "reader_failed" },
      { code: "invalid_json" },
      { code: "reserved_attribute" },
    ],
  });
  expect(records[0]).toMatchObject({
    eventName: "exception",
    severityNumber: 17,
    severityText: "ERROR",
  });
  // `toEqual` allows no further names, so this also proves that `service.name` and `_x` were
  // dropped, while `app.tab.id` stayed.
  expect(records[0]?.attributes).toEqual({
    "app.tab.id": "t",
    "app.debug.schema.version": 1,
    "app.debug.kind": "exception",
    "app.debug.event.id": record.eventId,
    "app.debug.runtime.id": record.runtime.id,
    "app.debug.event.sequence": 3,
    "app.debug.exception.mechanism": "manual",
    "app.debug.exception.handled": true,
    "app.debug.group.key": "messages.send",
    "exception.type": "TypeError",
    "exception.message": "it broke",
    "exception.stacktrace": record.exception.stacktrace,
  });
});

test("a storm of errors is told in part, and goes on being told", () => {
  const client = start({ rateLimit: { burst: 30, perSecond: 5 } });
  const results = Array.from({ length: 31 }, () => client.captureException("storm"));
  expect(results.filter(({ status }) => status === "emitted")).toHaveLength(30);
  expect(client.stats()).toMatchObject({ filtered: 1, rateLimited: 1 });
  // At 5 per second one place comes back every 200 ms, so exactly one more error gets through and
  // the next is refused.
  vi.advanceTimersByTime(200);
  expect(client.captureException("later").status).toBe("emitted");
  expect(client.captureException("too soon").status).toBe("not_emitted");
});

test("callbacks can't make records inside records", () => {
  const inside: Record<string, unknown> = {};
  const client: ErrorClient = start({
    sanitize(value, { area }) {
      // `??=` keeps the first answer for each area, as the sanitizer runs several times in one
      // capture.
      inside[area] ??= reasonOf(client.addBreadcrumb("from a policy"));
      return value;
    },
    onDiagnostic: () => {
      inside.diagnostic = reasonOf(client.captureException("of a diagnostic"));
    },
  });
  // A reader runs in the middle of a capture but decides nothing about what may be told, so it may
  // add a breadcrumb, though not capture again.
  client.registerState("self", {
    read() {
      inside.capture = reasonOf(client.captureException("again"));
      inside.state = reasonOf(client.recordState("self"));
      inside.breadcrumb = client.addBreadcrumb("allowed").status;
      return 1;
    },
  });
  expect(client.captureException("once").status).toBe("emitted");
  expect(inside).toEqual({
    exception: "closed_disabled_or_invalid",
    label: "closed_disabled_or_invalid",
    source: "closed_disabled_or_invalid",
    capture: "reentrant",
    diagnostic: "reentrant",
    state: "source_unavailable",
    breadcrumb: "recorded",
  });
  expect(records).toHaveLength(1);
  // The reader's breadcrumb was recorded, yet it is missing here: a capture takes its history
  // before it reads the sources. It would show in the next record.
  expect(last().history.items).toEqual([]);
});

test("what may not be told leaves no trace of its words", () => {
  // Null is not text, so cleaning throws for both areas: the exception loses all its texts and the
  // breadcrumb's name becomes "[REDACTED]".
  const client = start({
    sanitize: (value, { area }) => (area === "exception" || area === "label" ? null : value),
  });
  client.addBreadcrumb("a secret name");
  client.captureException(new Error("a secret"), { handled: false });
  expect(last().exception).toEqual({
    mechanism: "manual",
    handled: false,
    incomplete: "unreadable",
  });
  // The whole body is searched, since the words could also come in through the history or a stack
  // trace.
  expect(String(records[0]?.body)).not.toContain("secret");
  expect(last().history.items).toMatchObject([{ name: "[REDACTED]" }]);
});

// Both options are refused while the record is encoded, so they count as failed, not as filtered.
// 25 is one above the highest severity let through.
test.each([
  ["an empty group", { groupKey: "" }, "encode_failed"],
  ["no severity", { severityNumber: 25 }, "encode_failed"],
])("%s makes no record", (_name, options, reason) => {
  const client = start();
  expect(reasonOf(client.captureException("x", options))).toBe(reason);
  expect(client.stats()).toMatchObject({ failed: 1, emitted: 0 });
});

test("history is bounded by age and number, and a filter decides before anything is read", () => {
  const read = vi.fn();
  const client = start({
    history: { maxEntries: 2, maxAgeMs: 1000 },
    filter: ({ message }) => message !== "dull",
  });
  client.registerState("state", { read });
  // Three names for two places: "a" is evicted, which makes the count 1. Once 1001 ms have passed,
  // "b" and "c" are too old as well and the count is 3.
  for (const name of ["a", "b", "c"]) client.addBreadcrumb(name);
  expect(reasonOf(client.captureException("dull"))).toBe("filtered");
  // A refused error must not cost a read of the sources, nor run their code.
  expect(read).not.toHaveBeenCalled();
  client.captureException("x");
  expect(last().history).toMatchObject({ evictedCount: 1, items: [{ name: "b" }, { name: "c" }] });
  vi.advanceTimersByTime(1001);
  client.captureException("x", { includeRegisteredState: false });
  expect(last()).toMatchObject({ history: { evictedCount: 3, items: [] }, state: { sources: [] } });
});

test("a snapshot tells its own failures and nobody else of them", () => {
  const onDiagnostic = vi.fn();
  const client = start({ onDiagnostic });
  // A `Date` is refused as a value, which gives the first diagnostic; the limit of -1 below gives
  // the second.
  client.registerState("odd", { read: () => new Date() });
  expect(client.snapshot({ maxHistoryEntries: -1 })).toMatchObject({
    status: "ok",
    value: { diagnostics: [{ code: "invalid_json" }, { code: "snapshot_options" }] },
  });
  expect(onDiagnostic).not.toHaveBeenCalled();
  expect(client.stats()).toMatchObject({ snapshots: 1, diagnostics: {} });
});

test("a source's name is free again only for whoever took it last", () => {
  const client = start();
  const forget = client.registerState("a", { read: () => 1 });
  expect(() => client.registerState("a", { read: () => 2 })).toThrow("duplicate");
  forget();
  client.registerState("a", { read: () => 2 });
  // The second call comes from the old registration and must not remove the new source of the same
  // name, whose value 2 is expected below.
  forget();
  client.captureException("x");
  expect(last().state.sources).toMatchObject([{ value: 2 }]);
});

test("after its end a client does nothing, and cleans up at once", () => {
  const client = start();
  const cleanup = vi.fn();
  client.onDispose(() => {
    throw new Error("no");
  });
  client.onDispose(cleanup);
  client.dispose();
  client.dispose();
  client.onDispose(cleanup);
  // Once from the first `dispose`, despite the cleanup before it that throws, and once at once
  // from the late `onDispose`. The second `dispose` adds nothing.
  expect(cleanup).toHaveBeenCalledTimes(2);
  expect(reasonOf(client.captureException("x"))).toBe("closed");
  expect(reasonOf(client.snapshot())).toBe("closed");
  expect(client.addBreadcrumb("x").status).toBe("not_recorded");
  expect(() => client.registerState("a", { read: () => 1 })).toThrow();
  expect(client.stats()).toMatchObject({ failed: 1, diagnostics: { cleanup_failed: 1 } });
});

// Bad limits throw when the client is made, so they can't surface later as lost records.
test.each([
  [{ rateLimit: { burst: 0, perSecond: 1 } }, "invalid_rate_limit"],
  [{ history: { maxEntries: 1.5 } }, "invalid_history_config"],
  [{ exceptionLimits: { maxNodes: 0 } }, "invalid_exception_limits"],
])("%j makes no client", (options, message) => {
  expect(() => start(options)).toThrow(message);
});
