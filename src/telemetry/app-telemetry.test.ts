// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import type { PageTelemetryClient } from "./app-telemetry";

/**
 * Stands for the desktop host in all tests; what a test makes it answer must not reach the next
 * one.
 */
const invoke = vi.fn(async () => undefined as unknown);

/** The page as it loads anew: modules keep the client and the bridge. */
async function loadPage({ desktop = false, consent = null as string | null } = {}) {
  // This has to come before the imports below: `client` and `starting` live in the module, so
  // without it a test would begin with the telemetry of the one before.
  vi.resetModules();
  localStorage.clear();
  if (consent !== null) localStorage.setItem("ulmera:telemetry-consent", consent);
  const bridge = { isDesktop: true, platform: "linux", frameless: false, invoke };
  vi.stubGlobal("desktopBridge", desktop ? bridge : undefined);
  const { appConfig } = await import("@/lib/app-config");
  // Both imports follow the same reset, so this is the very object that `ensureTelemetryStarted`
  // reads; it is set before any test can call that.
  appConfig.telemetry.enabled = true;
  const client = { event: vi.fn(), shutdown: vi.fn(async () => {}) };
  const telemetry = await import("./app-telemetry");
  const createClient = vi.fn(async () => client as unknown as PageTelemetryClient);
  return { ...telemetry, client, createClient };
}

// `void` matters: the mock is itself a function, and Vitest would call a function returned from
// this hook as its cleanup.
beforeEach(() => void invoke.mockReset());

// Only the stored text "false" refuses; nothing stored, or another text such as "no", leaves
// telemetry on.
test.each([
  [null, true],
  ["no", true],
  ["false", false],
])("a stored consent of %s starts telemetry: %s", async (consent, starts) => {
  const page = await loadPage({ consent });
  await page.ensureTelemetryStarted(page.createClient);
  expect(page.appTelemetry.active()).toBe(starts);
});

test("the application starts after telemetry has, also when that failed", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  for (const fails of [false, true]) {
    const page = await loadPage();
    const order: string[] = [];
    const { startPage } = await import("./start-page");
    await startPage(
      async () => () => void order.push("application"),
      async () => {
        // The application is ready at once, so without this delay the order would come out right
        // even if nobody waited for telemetry.
        await new Promise((resolve) => setTimeout(resolve, 5));
        order.push("telemetry");
        if (fails) throw new Error("blocked");
        return page.client as unknown as PageTelemetryClient;
      },
    );
    expect(order).toEqual(["telemetry", "application"]);
  }
  warn.mockRestore();
});

test("an application that doesn't come is told, though telemetry starts later", async () => {
  const page = await loadPage();
  const capture = vi.fn();
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  const { startPage } = await import("./start-page");
  const refusal = new TypeError("Failed to fetch dynamically imported module");
  await startPage(
    () => Promise.reject(refusal),
    async () => ({ ...page.client, capture }) as unknown as PageTelemetryClient,
  );
  expect(capture).toHaveBeenCalledWith(refusal, { handled: false, groupKey: "app.bootstrap" });
  // The console gets the error as well, so it can be seen where no telemetry runs.
  expect(logged).toHaveBeenCalledWith(refusal);
  logged.mockRestore();
});

test("what breaks before telemetry runs is told once it does", async () => {
  const page = await loadPage();
  const capture = vi.fn();
  const { startPage } = await import("./start-page");
  const early = new Error("too early");
  await startPage(
    async () => () => {},
    async () => {
      // At this moment the factory hasn't returned, so `client` is still null and
      // `appTelemetry.capture` would drop the error; it has to be held until the client is there.
      window.dispatchEvent(new ErrorEvent("error", { error: early }));
      return { ...page.client, capture } as unknown as PageTelemetryClient;
    },
  );
  // Once the client runs, errors of the window are its own business. Were the early listener still
  // there, `capture` would have a second call.
  window.dispatchEvent(new ErrorEvent("error", { error: new Error("the client's own") }));
  expect(capture.mock.calls).toEqual([[early, { handled: false }]]);
});

// The limit is counted from the app's arrival. An app that takes 4000 ms gives telemetry until
// 8000, and one that takes 3000 until 6000, so clients that come at 3000 and 5000 are both in
// time.
test.each([
  [4000, 3000],
  [3000, 5000],
])("a start as slow as the app's, %i ms, costs no telemetry that takes %i", async (app, ms) => {
  const page = await loadPage();
  const { startPage } = await import("./start-page");
  vi.useFakeTimers();
  const after = <T>(ms: number, value: T) =>
    new Promise<T>((resolve) => setTimeout(() => resolve(value), ms));
  const started = startPage(
    () => after(app, () => {}),
    () => after(ms, page.client as unknown as PageTelemetryClient),
  );
  await vi.advanceTimersByTimeAsync(5000);
  await started;
  vi.useRealTimers();
  expect(page.appTelemetry.active()).toBe(true);
});

test("nobody waits for telemetry that doesn't come, nor does it come late", async () => {
  const page = await loadPage();
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.useFakeTimers();
  const started = page.ensureTelemetryStarted(
    () => new Promise((resolve) => setTimeout(() => resolve(page.client as never), 5000)),
  );
  // No application is given, so it counts as there at once and the least limit of 1000 ms holds;
  // one more millisecond is past it.
  await vi.advanceTimersByTimeAsync(1001);
  await started;
  // Now the client arrives after all, at 5000 ms. It must be shut down and not taken into use, or
  // it would run with nobody to end it.
  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  expect(page.appTelemetry.active()).toBe(false);
  expect(page.client.shutdown).toHaveBeenCalledOnce();
  warn.mockRestore();
});

test("a failed start leaves the app without telemetry, not without a start", async () => {
  const page = await loadPage();
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  // The rejection ends in the `catch` of `start`, so this await doesn't throw.
  await page.ensureTelemetryStarted(() => Promise.reject(new Error("blocked")));
  expect(page.appTelemetry.active()).toBe(false);
  expect(warn).toHaveBeenCalledWith("[telemetry] initialization failed", expect.any(Error));
});

test("opting out waits for the host, then silences the page, then drains the client", async () => {
  const page = await loadPage({ desktop: true });
  await page.ensureTelemetryStarted(page.createClient);
  let answer = () => {};
  invoke.mockReturnValueOnce(
    new Promise((_, reject) => {
      // The refusal is held back so that the state in between can be looked at. That it is a
      // refusal shows too that a host without a handler doesn't stop the opting out.
      answer = () => reject(new Error("no handler"));
    }),
  );
  const optedOut = page.setTelemetryConsent(false);
  // The choice is stored before the first await, so it holds even if the host never answers.
  expect(localStorage.getItem("ulmera:telemetry-consent")).toBe("false");
  expect(page.appTelemetry.active()).toBe(true);
  page.client.shutdown.mockImplementation(async () => {
    // If the client were still in use here, this would throw inside `shutdown` and `optedOut`
    // would reject.
    expect(page.appTelemetry.active()).toBe(false);
  });
  answer();
  await optedOut;
  expect(page.client.shutdown).toHaveBeenCalledOnce();
  // Opting in again only stores the choice: the client was let go, and nothing here starts
  // another.
  await page.setTelemetryConsent(true);
  expect(page.appTelemetry.active()).toBe(false);
});

test("errors of the desktop host arrive marked as reported", async () => {
  await loadPage({ desktop: true });
  const { invokeDesktop } = await import("./invoke-desktop");
  invoke.mockRejectedValueOnce(new Error("disk full"));
  await expect(invokeDesktop("save_file")).rejects.toMatchObject({ remoteTelemetry: true });
  // A text can't carry the mark, so it has to arrive unchanged.
  invoke.mockRejectedValueOnce("just a text");
  await expect(invokeDesktop("save_file")).rejects.toBe("just a text");
  vi.stubGlobal("desktopBridge", undefined);
  await expect(invokeDesktop("save_file")).resolves.toBeUndefined();
});
