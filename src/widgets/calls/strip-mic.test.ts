/*
 * Checks that the cues stay silent while a room connects, that each later change is heard once,
 * and that the toggle goes dead when its registration is cleared. Fake timers replace the real
 * wait.
 */
import { afterEach, expect, test, vi } from "vitest";
import { uiSounds } from "@/shell/ui-sounds";
import { registerMicToggle, setStripMicEnabled, toggleStripMic } from "./strip-mic";

afterEach(() => {
  registerMicToggle(null);
  vi.useRealTimers();
});

test("a microphone is heard when it changes, but not while its room connects", () => {
  vi.useFakeTimers();
  const off = vi.spyOn(uiSounds.micOff, "play").mockReturnValue();
  const on = vi.spyOn(uiSounds.micOn, "play").mockReturnValue();
  const flip = vi.fn();
  registerMicToggle(flip);
  vi.advanceTimersByTime(500);
  setStripMicEnabled(true);
  vi.advanceTimersByTime(500);
  // The same state again, 1000 ms after registering: a repeat is no change.
  setStripMicEnabled(true);
  expect(off).not.toHaveBeenCalled();
  setStripMicEnabled(false);
  setStripMicEnabled(true);
  expect([on, off].map(({ mock }) => mock.calls)).toEqual([[[0.2]], [[0.2]]]);

  toggleStripMic();
  registerMicToggle(null);
  toggleStripMic();
  setStripMicEnabled(false);
  expect(flip).toHaveBeenCalledTimes(1);
  expect(on).toHaveBeenCalledTimes(1);
});
