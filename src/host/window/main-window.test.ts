/*
 * Runs the real window code on a fake window and plays the end of its page, to see when the page
 * is reloaded and the crash counted. Each case builds its own host, window and guard.
 */
import { EventEmitter } from "node:events";
import { rmSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { SessionGuard } from "../data/session-guard";
import { fakeHost } from "../testing/fake-host";
import { createWindow } from "./main-window";

/** A window of which only the page's end matters. */
class FakeWindow extends EventEmitter {
  readonly webContents = Object.assign(new EventEmitter(), {
    setWindowOpenHandler() {},
    reload: vi.fn(),
  });
  removeMenu() {}
  setThumbarButtons() {}
  isDestroyed = () => false;
  /**
   * Has to return a promise, as the window code hangs a catch on it.
   */
  loadURL = async () => {};
}

test.each([
  ["a page that crashed comes back, and is counted", "crashed", false, 1],
  ["one that ended by itself stays away", "clean-exit", false, 0],
  ["one that was killed with the system is no crash", "killed", true, 0],
])("%s", (_, reason, isSystemEnding, times) => {
  const { host } = fakeHost();
  Object.assign(host.toolkit, { BrowserWindow: FakeWindow });
  const guard = new SessionGuard(`${host.userData}/guard.json`);
  const record = vi.spyOn(guard, "recordRendererCrash");
  const window = createWindow(host, guard) as unknown as FakeWindow;
  const { webContents } = window;
  // Marks the host as quitting, which is what keeps the killed page from being counted.
  if (isSystemEnding) window.emit("session-end");
  webContents.emit("render-process-gone", {}, { reason, exitCode: 15 });
  // Both can be read right after the event, since the code reaches the reload without a wait.
  expect([record.mock.calls.length, webContents.reload.mock.calls.length]).toEqual([times, times]);
  rmSync(host.userData, { recursive: true });
});
