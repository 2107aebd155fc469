import { afterEach, expect, test, vi } from "vitest";
import { uiSounds } from "@/shell/ui-sounds";
import { registerMicToggle, setMicMuted, toggleMic } from "./call-mic";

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
  setMicMuted(true);
  vi.advanceTimersByTime(500);
  setMicMuted(true);
  expect(off).not.toHaveBeenCalled();
  setMicMuted(false);
  setMicMuted(true);
  expect([on, off].map(({ mock }) => mock.calls)).toEqual([[[0.2]], [[0.2]]]);

  toggleMic();
  registerMicToggle(null);
  toggleMic();
  setMicMuted(false);
  expect(flip).toHaveBeenCalledTimes(1);
  expect(on).toHaveBeenCalledTimes(1);
});
