/*
 * Drives the diagnostics from both sides, through a meter's instruments and through a wrapped
 * exporter, and compares the snapshot.
 */
import { expect, test, vi } from "vitest";
import { createDeliveryDiagnostics } from "./delivery";

test("losses are counted and told, and what is observed is measured anew each time", () => {
  const onLoss = vi.fn();
  const { provider, snapshot } = createDeliveryDiagnostics(onLoss);
  const meter = provider.getMeter("any");
  const processed = meter.createCounter("processed");
  processed.add(5);
  processed.add(3, { "error.type": "queue_full" });
  processed.add(1, { "error.type": "timeout" });
  // The 5 that went well aren't told; a timeout is told like a full queue, but counted as failed.
  expect(onLoss.mock.calls).toEqual([[3], [1]]);
  // Histograms do nothing here and must leave no trace in the snapshot.
  meter.createHistogram("durations").record(5);
  meter.createUpDownCounter("capacity").add(2048);
  meter.createObservableUpDownCounter("size").addCallback((observer) => observer.observe(7));
  // Taken twice on purpose: what is observed begins at 0 each time, so `size` is 7 and not 14,
  // while `capacity` keeps its sum.
  snapshot();
  expect(snapshot()).toEqual({
    counts: { "processed.ok": 5, "processed.queue_full": 3, "processed.failed": 1 },
    gauges: { capacity: 2048, size: 7 },
  });
});

test.each([
  [{ code: 0 }, "ok"],
  [{ code: 1, error: Object.assign(new Error(), { code: 413 }) }, "413"],
  [{ code: 1, error: Object.assign(new Error(), { code: 500 }) }, "failed"],
  [{ code: 1 }, "failed"],
])("an export that ends with %j counts as %s and is passed on unchanged", (result, outcome) => {
  const { observeExporter, snapshot } = createDeliveryDiagnostics();
  const exporter = {
    export: (_records: string[], done: (end: typeof result) => void) => done(result),
  };
  const done = vi.fn();
  observeExporter(exporter, "logs").export(["record"], done);
  expect(done).toHaveBeenCalledWith(result);
  expect(snapshot()).toEqual({
    counts: { [`logs.export.${outcome}`]: 1 },
    gauges: { "logs.lastExportMs": expect.any(Number) },
  });
});
