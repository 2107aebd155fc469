// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { MotionGlobalConfig } from "motion/react";
import { afterEach, expect, test, vi } from "vitest";
import type { ScreenSource } from "@/lib/desktop-channels";
import type { MediaRoom } from "@/media/media-room";

MotionGlobalConfig.skipAnimations = true;

let hasAppAudio = true;
let sendSources: (sources: unknown) => void = () => {};
const answers: unknown[] = [];
const asked: unknown[] = [];

vi.stubGlobal("desktopBridge", {
  isDesktop: true,
  platform: "win32",
  async invoke(channel: string, data: unknown) {
    asked.push([channel, data]);
    return channel === "stream-game-source" && data === "Tidewater"
      ? { found: true, sourceId: "window:12:0", name: "Tidewater 2" }
      : { found: false };
  },
  send: (channel: string, answer: unknown) => answers.push([channel, answer]),
  on(_: string, callback: typeof sendSources) {
    sendSources = callback;
    return () => {};
  },
});

const started: unknown[] = [];
vi.mock("./app-audio", async (importOriginal) => ({
  ...(await importOriginal<typeof import("./app-audio")>()),
  checkAppAudioSupport: async () => hasAppAudio,
  startAppAudioCapture: async (...call: unknown[]) => void started.push(call),
}));

afterEach(() => {
  cleanup();
  vi.resetModules();
  for (const list of [answers, asked, started]) list.length = 0;
});

const source = (id: string, name: string): ScreenSource => ({
  id,
  name,
  thumbnail: "data:,",
  kind: id.startsWith("screen") ? "screen" : "window",
});
const route = source("window:12:0", "Night route");
const notes = source("window:13:0", "Notes");
const desk = source("screen:0:0", "Desk");

async function open(...sources: ScreenSource[]) {
  const [{ ScreenPickerDialog }, { listenForSources }] = await Promise.all([
    import("./ScreenPickerDialog"),
    import("./screen-sources"),
  ]);
  listenForSources();
  await act(async () => render(<ScreenPickerDialog />));
  await act(async () => sendSources({ not: "a list" }));
  expect(screen.queryByRole("dialog")).toBeNull();
  await act(async () => sendSources(sources));
}

const press = (name: string) =>
  act(async () => fireEvent.click(screen.getByRole("button", { name })));
const pressed = () =>
  screen.getAllByRole("button", { pressed: true }).map(({ textContent }) => textContent);
const selection = (answer: object) => [["screen-picker-selected", answer]];

test("a window is shared with its own sound, and a second press answers nothing", async () => {
  await open(desk, route, notes);
  expect(pressed()).toEqual(["Windows", "No audio"]);
  const share = screen.getByRole<HTMLButtonElement>("button", { name: "Start stream" });
  expect(share.disabled).toBe(true);
  await press("App audio");
  await press("Night route");
  // The host sends the list again while it waits; what was chosen stays chosen.
  await act(async () => sendSources([desk, notes]));
  await act(async () => sendSources([desk, route, notes]));
  expect(pressed()).toEqual(["Windows", "App audio", "Night route"]);
  await act(async () => {
    share.click();
    share.click();
  });
  expect(answers).toEqual(selection({ sourceId: "window:12:0", audioMode: "app", kind: "window" }));
  expect(started).toEqual([[12, "Night route", { isForPicture: true }]]);
});

test("a screen has no sound of its own, and a window chosen before isn't shared unseen", async () => {
  await open(desk, route);
  await press("Night route");
  await press("App audio");
  await press("Screens");
  expect(pressed()).toEqual(["Screens", "No audio"]);
  expect(screen.getByRole<HTMLButtonElement>("button", { name: "App audio" }).disabled).toBe(true);
  const share = screen.getByRole<HTMLButtonElement>("button", { name: "Start stream" });
  expect(share.disabled).toBe(true);
  await press("System audio");
  await press("Desk");
  await press("Start stream");
  expect(answers).toEqual(
    selection({ sourceId: "screen:0:0", audioMode: "system", kind: "screen" }),
  );
  expect(started).toEqual([]);
});

test("the sound alone shares no picture", async () => {
  await open(route);
  await press("Audio only");
  expect(screen.queryByRole("button", { name: "System audio" })).toBeNull();
  await press("Night route");
  await press("Start stream");
  expect(answers).toEqual(selection({ sourceId: null, audioMode: "none" }));
  expect(started).toEqual([[12, "Night route", { isForPicture: false }]]);
});

test.each([
  ["Escape", async () => fireEvent.keyDown(screen.getByRole("dialog"), { key: "Escape" })],
  [
    "the end of the call",
    async () => {
      const { mediaRoomStore } = await import("@/media/media-room");
      mediaRoomStore.set({} as MediaRoom);
      mediaRoomStore.set(null);
    },
  ],
])("%s answers once, too", async (_, end) => {
  await open(route);
  await act(async () => void (await end()));
  expect(answers).toEqual(selection({ sourceId: null, audioMode: "none" }));
});

test("where only screens can be shared, and no program's sound, nothing else is offered", async () => {
  hasAppAudio = false;
  await open(desk);
  hasAppAudio = true;
  expect(pressed()).toEqual(["Screens", "No audio"]);
  expect(screen.queryByRole("button", { name: /Audio only|App audio/ })).toBeNull();
});

test("a running game is found by its name", async () => {
  const { findGameSource } = await import("./screen-picker");
  expect(await findGameSource("Tidewater")).toEqual({
    found: true,
    hwnd: 12,
    title: "Tidewater 2",
  });
  expect(await findGameSource("Moss")).toEqual({ found: false });
});
