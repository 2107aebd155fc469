// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from "vitest";
import { changeHotkeys, shareHotkeys } from "@/shell/navigation/hotkeys";
import { uiSounds } from "@/shell/ui-sounds";
import { registerMicToggle, setMicMuted, toggleMic } from "./call-mic";

/**
 * Both steps are awaited, so the new key is set before the next press.
 */
const changeHotkeysHere = async (overrides: Record<string, string>) => {
  await shareHotkeys(false);
  await changeHotkeys(() => overrides);
};

// The registered toggle and the stored settings outlive a test, so they are taken back here.
afterEach(() => {
  localStorage.clear();
  registerMicToggle(null);
  vi.useRealTimers();
});

test("a microphone is heard when it changes, but not while its room connects", () => {
  // Comes before the toggle is registered, so that the whole test runs on the fake clock.
  vi.useFakeTimers();
  const off = vi.spyOn(uiSounds.micOff, "play").mockReturnValue();
  const on = vi.spyOn(uiSounds.micOn, "play").mockReturnValue();
  const flip = vi.fn();
  registerMicToggle(flip);
  vi.advanceTimersByTime(500);
  // Neither this first state nor the same one repeated later may make a sound.
  setMicMuted(true);
  vi.advanceTimersByTime(500);
  setMicMuted(true);
  expect(off).not.toHaveBeenCalled();
  setMicMuted(false);
  setMicMuted(true);
  // Each sound was played once, with 0.2 as its only argument.
  expect([on, off].map(({ mock }) => mock.calls)).toEqual([[[0.2]], [[0.2]]]);

  toggleMic();
  // With nobody registered, a toggle reaches no one and a change of state is silent.
  registerMicToggle(null);
  toggleMic();
  setMicMuted(false);
  expect(flip).toHaveBeenCalledTimes(1);
  expect(on).toHaveBeenCalledTimes(1);
});

test("its keys work while the user writes, except those that write", async () => {
  const flip = vi.fn();
  registerMicToggle(flip);
  const field = document.body.appendChild(document.createElement("textarea"));
  const press = (fields: KeyboardEventInit) => {
    // Without `cancelable`, `defaultPrevented` would stay false even for a key that was taken.
    const event = new KeyboardEvent("keydown", { bubbles: true, cancelable: true, ...fields });
    field.dispatchEvent(event);
    return event.defaultPrevented;
  };
  // As a Mac and a Russian keyboard name the same key.
  expect(press({ altKey: true, code: "KeyM", key: "µ" })).toBe(true);
  // A key held down must not flip the microphone again and again.
  expect(press({ altKey: true, code: "KeyM", key: "ь", repeat: true })).toBe(false);
  // A bare letter belongs to the text field; F8 writes nothing and so still works there.
  await changeHotkeysHere({ "call.toggleMic": "M" });
  expect(press({ code: "KeyM", key: "m" })).toBe(false);
  await changeHotkeysHere({ "call.toggleMic": "F8" });
  expect(press({ code: "F8", key: "F8" })).toBe(true);
  // One flip from Alt+M and one from F8.
  expect(flip).toHaveBeenCalledTimes(2);
  registerMicToggle(null);
  expect(press({ code: "F8", key: "F8" })).toBe(false);
});
