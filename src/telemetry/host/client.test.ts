/*
 * Runs the desktop telemetry against a test service and checks what arrives there. Each test gets
 * a new service, outbox folder and client. The helpers flush before they ask the service, since
 * records are not expected there until then. The tests follow one failing operation from a page's
 * trace to its report, then clients that must stay silent, then what happens around shutdown.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { startTestService, type TestService } from "../../../service/testing";
import { createDesktopTelemetry } from "./client";
import type { DesktopTelemetry } from "./types";

/**
 * Given to the client as a private folder, so paths below it must not show up in what is sent.
 */
const home = "/home/anna";
let service: TestService;
let folder: string;
let telemetry: DesktopTelemetry;
beforeEach(async () => {
  service = await startTestService();
  folder = mkdtempSync(join(tmpdir(), "ulmera-telemetry-"));
  telemetry = start(`${service.url}telemetry/`);
});
afterEach(async () => {
  // The client ends first, while the service can still answer and the outbox folder still exists.
  await telemetry.shutdown();
  await service.stop();
  rmSync(folder, { recursive: true, force: true });
});

const start = (endpoint: string, enabled = true) =>
  createDesktopTelemetry(
    { enabled, endpoint, version: "1.2.3", commit: "abc", environment: "test" },
    { outboxFolder: folder, privateFolders: [home] },
  );
const told = async () => {
  await telemetry.flush();
  return service.telemetry();
};
const logs = async () => (await told()).filter((record) => record.kind === "log");
const errors = async () => (await logs()).filter(({ name }) => name === "exception");

test("what the host does for a page belongs to what the page does, errors too", async () => {
  const traceId = "0af7651916cd43dd8448eb211c80319c";
  const carrier = {
    traceparent: `00-${traceId}-b7ad6b7169203331-01`,
    tracestate: "x".repeat(600),
  };
  const error = new Error(`ENOENT: no such file, open '${home}/Contract.pdf'`);
  const save = telemetry.run(
    "desktop.ipc.save_file",
    async () => {
      // After this wait the event must still find the operation it belongs to; its trace id is
      // checked further down.
      await Promise.resolve();
      telemetry.event("desktop.inner");
      throw error;
    },
    carrier,
  );
  // The caller gets the very same error object back, not a wrapped one.
  await expect(save).rejects.toBe(error);
  // The operation has ended by now, yet the one report expected for this error carries its trace
  // and its name as `groupKey`.
  telemetry.capture(error);
  // An `AbortError` means that somebody gave up: the span says `cancelled`, and no second error
  // report may come of it.
  await telemetry
    .run("desktop.ipc.given_up", () => Promise.reject(new DOMException("", "AbortError")))
    .catch(() => {});

  const records = await told();
  const spans = records.filter((record) => record.kind === "span");
  expect(spans).toMatchObject([
    { name: "desktop.ipc.save_file", attributes: { "operation.outcome": "error" } },
    { name: "desktop.ipc.given_up", attributes: { "operation.outcome": "cancelled" } },
  ]);
  const [report, ...others] = await errors();
  expect(others).toEqual([]);
  const body = JSON.parse(String(report?.body));
  expect(body).toMatchObject({
    trace: { traceId },
    groupKey: "desktop.ipc.save_file",
    exception: { message: "ENOENT: no such file, open [path]" },
    history: { items: [{ name: "desktop.ipc.save_file.started" }, { name: "desktop.inner" }] },
  });
  expect(body.history.items[1].trace.traceId).toBe(traceId);
  // Looks through all the records, spans and events included, not just the error report.
  expect(JSON.stringify(records)).not.toMatch(/anna|Contract/);
});

test("who refuses telemetry, or has no collector, sends nothing", async () => {
  // One client is switched off although its endpoint works; the other is switched on, but its
  // endpoint is a bare path without a host.
  for (const silent of [start(`${service.url}telemetry`, false), start("/telemetry")]) {
    silent.capture(new Error("x"));
    silent.event("x");
    await silent.flush();
    await silent.shutdown();
  }
  expect(service.telemetry()).toEqual([]);
});

test("after its end telemetry is silent, and operations still work", async () => {
  const running = telemetry.start("desktop.download");
  // The download is still running here, so it is the shutdown that has to close it, as
  // `cancelled`.
  const end = telemetry.shutdown();
  // A second call gives the same promise instead of ending things twice.
  expect(telemetry.shutdown()).toBe(end);
  await end;
  running.end(new Error("late"));
  telemetry.log("runtime", "error", "late");
  // The operation's own result must come through even when nothing records it any more.
  expect(await telemetry.run("desktop.ipc.later", () => 5)).toBe(5);
  const names = service.telemetry().flatMap((record) => ("name" in record ? record.name : []));
  expect(names).toContain("desktop.download");
  // The quotes are escaped because the outcome stands in a text that is JSON itself, inside a
  // record turned into JSON once more.
  expect(JSON.stringify(service.telemetry())).toContain('\\"outcome\\":\\"cancelled\\"');
  expect(JSON.stringify(service.telemetry())).not.toContain("late");
});
