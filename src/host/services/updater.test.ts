/*
 * Plays both sides of the update service. The tests emit the library's events on a recorded
 * updater, then read the outcome as a page would, by asking for the state or by collecting the
 * messages it was sent. Host, updater and service are made anew before each test because the
 * service keeps its phase between events; the installer callbacks are shared, so their call
 * records are cleared. The table at the end calls the text function directly.
 */
import { rmSync } from "node:fs";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { fakeHost } from "../testing/fake-host";
import { RecordedUpdater } from "../toolkit/chromium/updater";
import { offerUpdates, releaseNotesText } from "./updater";

let fake: ReturnType<typeof fakeHost>;
let updater: RecordedUpdater;
const installing = { prepare: vi.fn(), handOver: vi.fn(), undo: vi.fn() };
beforeEach(() => {
  vi.clearAllMocks();
  fake = fakeHost();
  updater = new RecordedUpdater();
  offerUpdates(fake.host, updater, installing);
});
afterEach(() => rmSync(fake.host.userData, { recursive: true }));

const state = () => fake.ask("get_update_state");
const phases = () => fake.told("updateState").map(({ phase }) => phase);

test("a new version arrives once, and no later check takes it away", async () => {
  updater.emit("checking-for-update");
  updater.emit("update-available", { version: "2.0.0", releaseNotes: "New" });
  // Rounded, these are 0, 10, 10 and 100. The 0 was already told with the new version and the
  // second 10 repeats the first, so two of the four events reach the page.
  for (const percent of [0.2, 10.4, 10.45, 99.6]) {
    updater.emit("download-progress", { percent, transferred: percent, total: 100 });
  }
  updater.emit("update-downloaded", { version: "2.0.0" });
  updater.emit("checking-for-update");
  updater.emit("update-available", { version: "2.0.0" });
  expect(phases()).toEqual(["checking", "downloading", "downloading", "downloading", "downloaded"]);
  expect(await state()).toEqual({
    phase: "downloaded",
    version: "2.0.0",
    releaseNotes: "New",
    percent: 100,
    upToDate: false,
  });
  updater.emit("update-available", { version: "2.1.0" });
  expect(await state()).toMatchObject({ phase: "downloading", version: "2.1.0", percent: 0 });
});

test("only what is there is installed, and the program lives on when that fails", async () => {
  await fake.ask("install_update_native");
  expect(updater.installs).toEqual([]);
  updater.emit("update-downloaded", { version: "2.0.0" });
  // Both requests are made before either gets past the wait for telemetry. The first has raised
  // the flag by then, so the second returns and one install is recorded.
  await Promise.all([fake.ask("install_update_native"), fake.ask("install_update_native")]);
  expect(updater.installs).toEqual([[true, true]]);
  expect(fake.host).toMatchObject({ installingUpdate: true, isQuitting: true });
  updater.emit("error", new Error("no rights"));
  expect(fake.host).toMatchObject({ installingUpdate: false, isQuitting: false });
  expect(installing.undo).toHaveBeenCalledOnce();
  expect(await state()).toMatchObject({ phase: "error", version: "2.0.0" });
});

test("who asks gets an end, also where nothing can be updated", async () => {
  expect(await fake.ask("check_for_updates_native")).toBeNull();
  expect(await state()).toEqual({ phase: "idle", upToDate: true });
  // A rejected check shows up in the state as an error, yet the request itself still resolves with
  // null.
  vi.spyOn(updater, "checkForUpdates").mockRejectedValue(new Error("no line"));
  expect(await fake.ask("check_for_updates_native")).toBeNull();
  expect(await state()).toMatchObject({ phase: "error" });
});

test.each([
  ["one", "one"],
  ["", undefined],
  [[{ note: "a" }, { note: "" }, { note: null }, 5, { note: "b" }], "a\n\nb"],
  [null, undefined],
])("release notes %j read %j", (notes, text) => {
  expect(releaseNotesText(notes)).toBe(text);
});
