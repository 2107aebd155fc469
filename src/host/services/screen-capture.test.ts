/*
 * Plays a page that asks for a screen against a fake host, and checks what the request is answered
 * with and that it is answered once. Fake timers drive the picker's refresh, which comes each 5
 * seconds, and the fake's messages stand for the user's choice. A last test covers the game window
 * that is found beforehand and given without a picker.
 */
import { rmSync } from "node:fs";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { fakeHost } from "../testing/fake-host";
import type { CaptureSource } from "../toolkit/types/session";
import { offerScreenCapture } from "./screen-capture";

/**
 * Kept to be put back, as each test overwrites it.
 */
const { platform } = process;
let fake: ReturnType<typeof fakeHost>;
/**
 * Read through a function at the moment of the choice, so a test can change it after the setup.
 */
let hasAppAudio: boolean;
beforeEach(() => {
  vi.useFakeTimers();
  // Leads to the picker in the page on whatever system the tests run; Linux would ask the desktop.
  Object.defineProperty(process, "platform", { value: "win32" });
  fake = fakeHost();
  hasAppAudio = true;
  // The second call is what registers the handler with the session.
  offerScreenCapture(fake.host, () => hasAppAudio)();
  fake.sources.push(...["screen:1:0", "window:2:0", "window:3:0"].map(source));
});
afterEach(() => {
  vi.useRealTimers();
  Object.defineProperty(process, "platform", { value: platform });
  rmSync(fake.host.userData, { recursive: true });
});

/**
 * As the callback of map it gets the index too: the screen has no name, the windows are
 * "Tidewright" and "Tidewright — Mods".
 */
const source = (id: string, index = 0): CaptureSource => ({
  id,
  name: ["", "Tidewright", "Tidewright — Mods"][index] ?? "",
  thumbnail: { isEmpty: () => false, toPNG: () => Buffer.alloc(0), toDataURL: () => "data:" },
});

/** Asks for a screen, as a page does; gives what it got. */
function request() {
  const answer = vi.fn();
  fake.session.capture({ securityOrigin: "https://ulmera.test" }, answer);
  return answer;
}

test.each([
  ["none", "window", true, undefined],
  ["system", "window", true, "loopback"],
  ["app", "window", true, undefined],
  ["app", "window", false, "loopback"],
  ["app", "screen", true, "loopback"],
])(
  "sound %s of a %s, heard by itself: %s, comes with %s",
  async (audioMode, kind, isHeard, audio) => {
    // App sound falls back to the loopback when it isn't supported or a whole screen is shared.
    hasAppAudio = isHeard;
    const answer = request();
    // Lets the promises for the first list settle, so the picker has been sent.
    await vi.advanceTimersByTimeAsync(0);
    expect(fake.told("show-screen-picker")).toHaveLength(1);
    const sourceId = kind === "screen" ? "screen:1:0" : "window:2:0";
    fake.say("screen-picker-selected", { sourceId, audioMode, kind });
    // Time for four refreshes, none of which may open the picker again after the choice.
    await vi.advanceTimersByTimeAsync(20_000);
    expect(answer.mock.calls).toEqual([
      [{ video: expect.objectContaining({ id: sourceId }), ...(audio && { audio }) }],
    ]);
    expect(fake.told("show-screen-picker")).toHaveLength(1);
  },
);

test("who chooses nothing, something that is gone, or goes away gets nothing", async () => {
  for (const end of [
    () => fake.say("screen-picker-selected", { sourceId: null, audioMode: "none" }),
    () => fake.say("screen-picker-selected", { sourceId: "window:9:0", audioMode: "none" }),
    // No text can be made of it.
    () => fake.say("screen-picker-selected", { sourceId: Object.create(null), kind: Symbol() }),
    () => fake.webContents.emit("did-finish-load"),
  ]) {
    const answer = request();
    await vi.advanceTimersByTimeAsync(5000);
    end();
    await vi.advanceTimersByTimeAsync(0);
    expect(answer.mock.calls).toEqual([[{}]]);
  }
  // Each of the four rounds sends the list at its start and again after 5 seconds: 4 × 2 = 8.
  expect(fake.told("show-screen-picker")).toHaveLength(8);
});

test("who may not see the screen gets nothing at once, and a later failure takes away no choice", async () => {
  const { desktopCapturer } = fake.host.toolkit;
  const getSources = vi.spyOn(desktopCapturer, "getSources");
  getSources.mockRejectedValue(new Error("Failed to get sources."));
  const refused = request();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(refused.mock.calls).toEqual([[{}]]);
  // One attempt asks for screens and windows separately; more calls would mean that the refresh
  // goes on after the refusal.
  expect(getSources).toHaveBeenCalledTimes(2);

  getSources.mockRestore();
  const answer = request();
  await vi.advanceTimersByTimeAsync(0);
  vi.spyOn(desktopCapturer, "getSources").mockRejectedValue(new Error("too busy"));
  // The refresh fails here, but a list has been shown already and the choice is met from it.
  await vi.advanceTimersByTimeAsync(5000);
  fake.say("screen-picker-selected", { sourceId: "screen:1:0", audioMode: "none" });
  expect(answer.mock.calls).toEqual([[{ video: expect.objectContaining({ id: "screen:1:0" }) }]]);
});

test("a game's window is found by its name and shared without asking, once", async () => {
  expect(await fake.ask("stream-game-source", "Nobody's game")).toEqual({ found: false });
  // Spaces and capitals don't count, and the exact title wins over the longer "Tidewright — Mods".
  expect(await fake.ask("stream-game-source", " tidewright ")).toEqual({
    found: true,
    sourceId: "window:2:0",
    name: "Tidewright",
  });
  // Answered within the call itself, with no timer advanced in between.
  expect(request()).toHaveBeenCalledWith({ video: expect.objectContaining({ id: "window:2:0" }) });
  const next = request();
  await vi.advanceTimersByTimeAsync(0);
  // The prepared window is used up, so this request waits for the picker.
  expect(next).not.toHaveBeenCalled();
});
