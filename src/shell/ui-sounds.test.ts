// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from "vitest";

// The module keeps its players, the time of each last sound and the current ringtone for as long
// as it lives. Each test therefore imports it anew, and no stored volume passes to the next one.
afterEach(() => {
  vi.resetModules();
  localStorage.clear();
});

// Columns: stored text, volume read from it, loudness of a sound asked for at 0.2. "0.25" gives
// 0.2 * 0.25 * 2 = 0.1; "3" is cut to 1 and gives 0.4; "loud" is no number and falls back to 0.5.
// Null as loudness means that `play` isn't called at all.
test.each([
  [null, 0.5, 0.2],
  ["3", 1, 0.4],
  ["0.25", 0.25, 0.1],
  ["0", 0, null],
  ["loud", 0.5, 0.2],
  ["", 0.5, 0.2],
])(
  "with the stored volume %j a usual sound has the loudness %d → %d",
  async (stored, kept, loudness) => {
    if (stored !== null) localStorage.setItem("ulmera:ui-sound-volume", stored);
    const played: number[] = [];
    vi.spyOn(HTMLMediaElement.prototype, "play").mockImplementation(async function (
      this: HTMLAudioElement,
    ) {
      played.push(this.volume);
      // A browser refuses in the same way. `playFromStart` has to swallow this, or the run would
      // report an unhandled rejection.
      throw new Error("The page hasn't been touched yet.");
    });
    const { uiSounds, uiSoundVolume } = await import("./ui-sounds");
    expect(uiSoundVolume.get()).toBe(kept);
    uiSounds.messageSent.play();
    expect(played).toEqual(loudness === null ? [] : [loudness]);
  },
);

test("what was loaded with the first press is what is heard later", async () => {
  const [loaded, played] = [new Set<unknown>(), new Set<unknown>()];
  vi.spyOn(HTMLMediaElement.prototype, "load").mockImplementation(function (this: unknown) {
    loaded.add(this);
  });
  vi.spyOn(HTMLMediaElement.prototype, "play").mockImplementation(async function (this: unknown) {
    played.add(this);
  });
  const { uiSounds, startRingtone } = await import("./ui-sounds");
  expect(loaded.size).toBe(0);
  document.body.dispatchEvent(new KeyboardEvent("keydown", { key: "a", bubbles: true }));
  for (const sound of Object.values(uiSounds)) sound.play();
  startRingtone();
  // Seven interface sounds and the ringtone, each with a player of its own.
  expect(played.size).toBe(8);
  // Listeners of earlier imports outlive the module reset and may add their players to `loaded`,
  // so this asks only that nothing was played without being loaded.
  expect([...played].filter((player) => !loaded.has(player))).toEqual([]);
});

test("what happens many times at once sounds once", async () => {
  // Only the clock that `UiSound` reads is faked: it stands still until the test moves it.
  vi.useFakeTimers({ toFake: ["performance"] });
  const play = vi.spyOn(HTMLMediaElement.prototype, "play").mockResolvedValue();
  // The spies of earlier tests aren't restored here, so their calls could otherwise count.
  play.mockClear();
  const { uiSounds } = await import("./ui-sounds");
  for (let count = 0; count < 50; count++) uiSounds.messageReceived.play();
  uiSounds.messageSent.play();
  // The first of the 50 sounds, and the sent one, which has its own pause.
  expect(play).toHaveBeenCalledTimes(2);
  // Exactly the shortest pause: 200 < 200 is false, so the next sound is let through.
  vi.advanceTimersByTime(200);
  uiSounds.messageReceived.play();
  expect(play).toHaveBeenCalledTimes(3);
  vi.useRealTimers();
});

test("a ringtone rings once at a time, as loud as the interface is meanwhile, until it is stopped", async () => {
  const ringing = new Set<HTMLAudioElement>();
  vi.spyOn(HTMLMediaElement.prototype, "play").mockImplementation(async function (
    this: HTMLAudioElement,
  ) {
    ringing.add(this);
  });
  vi.spyOn(HTMLMediaElement.prototype, "pause").mockImplementation(function (
    this: HTMLAudioElement,
  ) {
    ringing.delete(this);
  });
  const { startRingtone, stopRingtone, setUiSoundVolume } = await import("./ui-sounds");
  startRingtone();
  startRingtone();
  setUiSoundVolume(0.25);
  // The second start returned early, so there is one player, and it follows the new volume: 0.8 *
  // 0.25 * 2 = 0.4.
  expect([...ringing].map(({ loop, volume }) => [loop, volume])).toEqual([[true, 0.4]]);
  stopRingtone();
  stopRingtone();
  expect(ringing.size).toBe(0);
  startRingtone();
  expect(ringing.size).toBe(1);
});
