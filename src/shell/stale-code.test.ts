// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setCallSession } from "@/derived/calls/call-session";
import { ValueStore } from "@/lib/store/value-store";
import { noteUnsavedWork } from "@/lib/unsaved-work";
import { loadPart, recoverStaleChunk, watchStaleChunks } from "./stale-code";
import { makeCallSession } from "./testing/test-client";

const reload = vi.fn();
/** How the service answers when it is asked for the page. */
const answer = vi.fn();
const call = makeCallSession();
const isEditing = new ValueStore(false);
noteUnsavedWork(() => isEditing.get());

/** All tests share one page. */
let now = 0;
beforeEach(() => {
  now += 1_000_000;
  vi.useFakeTimers({ now });
  vi.stubGlobal("location", { reload, pathname: "/" });
  vi.stubGlobal("fetch", answer);
  answer.mockResolvedValue({ ok: true });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  reload.mockClear();
  sessionStorage.clear();
  setCallSession(null);
});

test("stale code reloads the page, and not again within a minute", async () => {
  // Several parts are missed at once.
  const actions = await Promise.all([recoverStaleChunk(), recoverStaleChunk()]);
  expect(actions).toEqual(["reload", "reload"]);
  vi.advanceTimersByTime(59_999);
  expect(await recoverStaleChunk()).toBe("ignore");
  vi.advanceTimersByTime(1);
  expect(await recoverStaleChunk()).toBe("reload");
  await vi.advanceTimersByTimeAsync(800);
  expect(reload).toHaveBeenCalledTimes(2);
});

test.each([
  ["a call", () => setCallSession(call), () => setCallSession(null)],
  ["what somebody has begun", () => isEditing.set(true), () => isEditing.set(false)],
])("%s goes on with the old code, and the page reloads after it", async (_, begin, end) => {
  begin();
  expect(await recoverStaleChunk()).toBe("notify");
  expect(await recoverStaleChunk()).toBe("notify");
  await vi.runAllTimersAsync();
  expect(reload).not.toHaveBeenCalled();
  end();
  await vi.runAllTimersAsync();
  expect(reload).toHaveBeenCalledTimes(1);
});

test.each([
  ["can't be reached", () => answer.mockRejectedValue(new TypeError("Failed to fetch"))],
  ["is out of order", () => answer.mockResolvedValue({ ok: false })],
  ["is out of reach by the browser's word", () => vi.stubGlobal("navigator", { onLine: false })],
])("a page whose service %s isn't thrown away", async (_, breakLine) => {
  breakLine();
  expect(await recoverStaleChunk()).toBe("ignore");
  await vi.runAllTimersAsync();
  expect(reload).not.toHaveBeenCalled();
});

test("a page that can't remember its reload doesn't reload", async () => {
  vi.stubGlobal("sessionStorage", {
    getItem: () => null,
    setItem: () => {
      throw new Error("no storage");
    },
    clear: () => {},
  });
  expect(await recoverStaleChunk()).toBe("ignore");
  vi.runAllTimers();
  expect(reload).not.toHaveBeenCalled();
});

test("a part that can't be loaded says why, unless the page reloads for it", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  watchStaleChunks();
  let text = "404";
  const fail = async () => {
    const error = new Error(text);
    window.dispatchEvent(Object.assign(new Event("vite:preloadError"), { payload: error }));
    throw error;
  };
  const reason = () => loadPart(fail).catch((error) => error.text);
  setCallSession(call);
  expect(await reason()).toBe("ulmera.app.updateReloadAfterCall");
  setCallSession(null);
  isEditing.set(true);
  expect(await reason()).toBe("ulmera.app.updateReloadAfterWork");
  isEditing.set(false);
  answer.mockResolvedValue({ ok: false });
  expect(await reason()).toBe("ulmera.errors.network");
  sessionStorage.clear();
  answer.mockResolvedValue({ ok: true });
  // The line broke for a moment: the file itself is still there.
  text = "Failed to fetch dynamically imported module: http://localhost/assets/Info-1.js";
  expect(await reason()).toBe("ulmera.errors.network");
  answer.mockImplementation(async (address) => ({ ok: address === "/" }));
  const settled = vi.fn();
  void reason().then(settled);
  await vi.advanceTimersByTimeAsync(1000);
  expect(settled).not.toHaveBeenCalled();
});
