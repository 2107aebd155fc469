// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { activeCallSessionStore } from "./call-session";
import { loadPart, recoverStaleChunk, watchStaleChunks } from "./stale-code";

const reload = vi.fn();
const call = { callId: "call", chatId: "chat" };

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 });
  vi.stubGlobal("location", { reload });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  reload.mockClear();
  sessionStorage.clear();
  activeCallSessionStore.set(null);
});

test("stale code reloads the page, and not again within a minute", () => {
  expect(recoverStaleChunk()).toBe("reload");
  vi.advanceTimersByTime(59_999);
  expect(recoverStaleChunk()).toBe("ignore");
  vi.advanceTimersByTime(1);
  expect(recoverStaleChunk()).toBe("reload");
  vi.advanceTimersByTime(800);
  expect(reload).toHaveBeenCalledTimes(2);
});

test("a call goes on with the old code", () => {
  activeCallSessionStore.set(call);
  expect(recoverStaleChunk()).toBe("notify");
  vi.runAllTimers();
  expect(reload).not.toHaveBeenCalled();
});

test("a page that can't remember its reload doesn't reload", () => {
  vi.stubGlobal("sessionStorage", {
    getItem: () => null,
    setItem: () => {
      throw new Error("no storage");
    },
    clear: () => {},
  });
  expect(recoverStaleChunk()).toBe("ignore");
  vi.runAllTimers();
  expect(reload).not.toHaveBeenCalled();
});

test("a part that can't be loaded fails only when nothing is done about it", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  watchStaleChunks();
  const fail = async () => {
    const error = new Error("404");
    window.dispatchEvent(Object.assign(new Event("vite:preloadError"), { payload: error }));
    throw error;
  };
  const settled = vi.fn();
  activeCallSessionStore.set(call);
  void loadPart(fail).then(settled, settled);
  await vi.advanceTimersByTimeAsync(1000);
  expect(settled).not.toHaveBeenCalled();
  activeCallSessionStore.set(null);
  recoverStaleChunk();
  await expect(loadPart(fail)).rejects.toThrow("404");
});
