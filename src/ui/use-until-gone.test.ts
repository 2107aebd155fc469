// @vitest-environment happy-dom
import { act, cleanup, renderHook } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { useUntilGone } from "./use-until-gone";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

/**
 * Made once and shared, because the hook tells views apart by identity and `toBe` checks for the
 * very same object.
 */
const [chat, other] = [{ chatId: "1" }, { chatId: "2" }];
const open = (slides: boolean) =>
  renderHook(({ view }) => useUntilGone(view, slides), {
    initialProps: { view: chat as typeof chat | null },
  });

// Exactly the 300 ms of the slide have to pass; `act` lets the state set by the timer render
// before the check.
test("what slides away shows itself until it is gone", () => {
  const { result, rerender } = open(true);
  rerender({ view: null });
  expect(result.current).toBe(chat);
  act(() => void vi.advanceTimersByTime(300));
  expect(result.current).toBeNull();
});

test("the next view doesn't wait, and the one before never comes back", () => {
  const { result, rerender } = open(true);
  rerender({ view: null });
  rerender({ view: other });
  expect(result.current).toBe(other);
  act(() => void vi.advanceTimersByTime(300));
  expect(result.current).toBe(other);
});

// No timer is advanced: without sliding, null has to come through in the same render.
test("beside the list a view closes at once", () => {
  const { result, rerender } = open(false);
  rerender({ view: null });
  expect(result.current).toBeNull();
});
