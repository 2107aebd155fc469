import { ROOT_CONTEXT, SpanStatusCode, trace } from "@opentelemetry/api";
import { afterEach, expect, test, vi } from "vitest";
import { startTestService } from "../../../service/testing";
import { contextFromCarrier } from "../trace-context";
import { signalsElsewhere } from "./signals-elsewhere";
import type { SignalsRequest } from "./told-signals";

let isOffline = false;
vi.mock("./replay-signals", async (importOriginal) => {
  const { replaySignals } = await importOriginal<typeof import("./replay-signals")>();
  return {
    get replaySignals() {
      if (isOffline) throw new TypeError("Failed to fetch dynamically imported module");
      return replaySignals;
    },
  };
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("what a page without a connection notes waits for the thread, as far as there is room", async () => {
  await import("./replay-signals");
  vi.useFakeTimers();
  isOffline = true;
  const told: SignalsRequest["told"][] = [];
  const answer = { data: { delivery: { counts: {}, gauges: {} } } };
  class Thread {
    onmessage: ((event: typeof answer) => void) | undefined;
    constructor() {
      if (isOffline) throw new Error("no script");
    }
    postMessage(request: Partial<SignalsRequest>) {
      if (request.told) told.push(request.told);
      this.onmessage?.(answer);
    }
  }
  vi.stubGlobal("Worker", Thread);
  const signals = signalsElsewhere({
    endpoint: "https://collector.test",
    scope: "page",
    resource: {},
    metricResource: {},
  });
  for (let index = 0; index < 2050; index++) signals.logger.emit({ body: `step ${index}` });
  await vi.advanceTimersByTimeAsync(10_000);
  await signals.flush().catch(() => {});
  isOffline = false;
  await vi.advanceTimersByTimeAsync(30_000);
  expect(told).toHaveLength(1);
  expect(told[0]?.logs).toHaveLength(2048);
  expect(told[0]?.losses).toBe(2);
});

test("what a page notes arrives as it was: ids, parents, links, times and outcomes", async () => {
  const service = await startTestService();
  const signals = signalsElsewhere({
    endpoint: `${service.url}telemetry`,
    scope: "page",
    resource: { "service.name": "page" },
    metricResource: { "service.name": "page" },
  });
  const traceId = "0af7651916cd43dd8448eb211c80319c";
  const from = { traceparent: `00-${traceId}-b7ad6b7169203331-01`, tracestate: "a=b" };
  const startedAt = Date.now();
  const outer = signals.tracer.startSpan(
    "outer",
    { attributes: { kept: 1 } },
    contextFromCarrier(from),
  );
  const context = trace.setSpanContext(ROOT_CONTEXT, outer.spanContext());
  const inner = signals.tracer.startSpan("inner", {}, context);
  const alone = signals.tracer.startSpan("alone", {}, ROOT_CONTEXT);
  for (let index = 0; index < 100; index++) {
    signals.logger.emit({ body: `step ${index}`, severityNumber: 5, context });
    signals.events.add(1, { kind: "sync" });
  }
  inner.setStatus({ code: SpanStatusCode.ERROR });
  inner.end();
  outer.setAttribute("operation.outcome", "ok");
  outer.end();
  alone.end();
  await signals.flush();
  signals.logger.emit({ body: "the last" });
  await signals.shutdown();

  const records = service.telemetry();
  await service.stop();
  const spans = records.filter(({ kind }) => kind === "span");
  const { spanId } = outer.spanContext();
  expect(spans).toMatchObject([
    { name: "inner", traceId, parentSpanId: spanId, error: "" },
    {
      name: "outer",
      ...{ traceId, spanId, parentSpanId: "b7ad6b7169203331" },
      attributes: { kept: 1, "operation.outcome": "ok" },
    },
    { name: "alone", traceId: alone.spanContext().traceId },
  ]);
  expect(spans[1]).not.toHaveProperty("error");
  expect(spans[2]).not.toHaveProperty("parentSpanId");
  expect(Math.abs(Number(spans[1]?.startedAt) - startedAt)).toBeLessThan(1000);
  const logs = records.filter(({ kind }) => kind === "log");
  const steps = Array.from({ length: 100 }, (_, index) => `step ${index}`);
  expect(logs.map(({ body }) => body)).toEqual([...steps, "the last"]);
  expect(logs[0]).toMatchObject({ traceId, spanId, severity: 5, scope: "page" });
  const events = records.find(({ name }) => name === "ulmera.client.events");
  expect(events?.points).toMatchObject([{ value: 100, attributes: { kind: "sync" } }]);
});
