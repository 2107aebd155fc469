/*
 * Checks how operations are named, ended and nested, and which trace headers are let through. A
 * mocked sink stands behind the operations, so the tests read parents and outcomes from the calls
 * it received. Other cases use no sink, or one that throws, to show that callers are not
 * disturbed.
 */
import { trace } from "@opentelemetry/api";
import { describe, expect, test, vi } from "vitest";
import {
  classifyOutcome,
  OperationTelemetry,
  type TelemetrySink,
  telemetryKind,
} from "./operations";
import { sanitizeTraceCarrier } from "./trace-carrier";
import { contextFromCarrier } from "./trace-context";

/**
 * Repeats one digit to the full length of both ids, so carrier("a") has 32 and then 16 times "a"
 * and is easy to tell from others.
 */
const carrier = (digit: string) => ({
  traceparent: `00-${digit.repeat(32)}-${digit.repeat(16)}-01`,
});

/**
 * The sink answers every start with carrier("a"), whatever the name, so a call that received this
 * carrier as its parent was started inside an operation.
 */
function recorder() {
  const end = vi.fn();
  const start = vi.fn(() => ({ context: carrier("a"), end }));
  const sink = { start, event: vi.fn(), state: vi.fn() } as unknown as TelemetrySink;
  return { start, end, telemetry: new OperationTelemetry(sink) };
}

// The two errors with code -1 differ only in their message, which alone makes one "cancelled" and
// the other "error".
test.each([
  [undefined, "ok"],
  [new DOMException("stop", "AbortError"), "cancelled"],
  [{ code: 1 }, "cancelled"],
  [Object.assign(new Error("upload aborted"), { code: -1 }), "cancelled"],
  [Object.assign(new Error("lost"), { code: -1 }), "error"],
  [{ code: 4 }, "timeout"],
  [{ code: 8 }, "rejected"],
  [{ code: 14 }, "error"],
  ["boom", "error"],
])("%o ends an operation as %s", (error, outcome) => {
  expect(classifyOutcome(error)).toBe(outcome);
});

test("only valid trace headers pass", () => {
  const { traceparent } = carrier("b");
  const pass = (headers: object) => sanitizeTraceCarrier(headers);
  expect(pass({ traceparent, tracestate: "x=1", authorization: "secret" })).toEqual({
    traceparent,
    tracestate: "x=1",
  });
  // A bad tracestate, one character too long or with a line break, is dropped alone. A bad
  // traceparent, in capitals or with ids of zeros only, takes the tracestate with it.
  expect(pass({ traceparent, tracestate: "x".repeat(513) })).toEqual({ traceparent });
  expect(pass({ traceparent, tracestate: "x\ny" })).toEqual({ traceparent });
  expect(pass({ traceparent: traceparent.toUpperCase(), tracestate: "x" })).toEqual({});
  expect(pass({ traceparent: traceparent.replaceAll("b", "0") })).toEqual({});
  expect(trace.getSpanContext(contextFromCarrier({ traceparent }))?.traceId).toBe("b".repeat(32));
});

describe("operations", () => {
  test("the ambient parent holds for synchronous code only and comes back after a throw", () => {
    const { telemetry, start } = recorder();
    const operation = telemetry.start("a");
    expect(() =>
      operation.run(() => {
        telemetry.start("inner");
        telemetry.start("root", {}, {});
        throw new Error("stop");
      }),
    ).toThrow("stop");
    telemetry.start("after");
    const parents = (start.mock.calls as unknown[][]).map((call) => call[2]);
    // In order of the starts: "a" has no parent, "inner" gets the running operation, the explicit
    // {} of "root" replaces it, and "after" has none again although the work threw.
    expect(parents).toEqual([undefined, carrier("a"), {}, undefined]);
  });

  test("a failure is passed on unchanged and ends the operation once", async () => {
    const { telemetry, end } = recorder();
    const failure = Object.assign(new Error("no"), { code: 7 });
    const run = telemetry.run("a", async (operation) => {
      operation.end();
      throw failure;
    });
    await expect(run).rejects.toBe(failure);
    // The work ended its operation as "ok" before it threw, so the later failure adds no second
    // end.
    expect(end.mock.calls).toEqual([["ok", undefined]]);
    await expect(telemetry.run("b", () => Promise.reject(failure))).rejects.toBe(failure);
    expect(end.mock.lastCall).toEqual(["rejected", failure]);
  });

  test("without a sink, or with a broken one, callers notice nothing", () => {
    // Throws as soon as any member is read, so even looking up a method of the sink fails.
    const broken = new Proxy({} as TelemetrySink, {
      get() {
        throw new Error("broken");
      },
    });
    for (const telemetry of [new OperationTelemetry(), new OperationTelemetry(broken)]) {
      const operation = telemetry.start("a");
      const headers = { a: "1" };
      const options = operation.options({ headers });
      expect(options.headers).toEqual(headers);
      // The caller gets a copy of its headers, so its own object stays as it was.
      expect(options.headers).not.toBe(headers);
      operation.end();
      telemetry.state("x", () => 1)();
    }
  });

  test("names are sorted by their first part", () => {
    // A first part without a kind of its own, such as "presence", falls under "other".
    expect(["timeline.loadHistory", "presence.interest"].map(telemetryKind)).toEqual([
      "timeline",
      "other",
    ]);
  });
});
