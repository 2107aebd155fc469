/*
 * Builds a host out of emitters and mocks, so that services run without Electron. They register
 * handlers and listeners on the fake toolkit; the returned helpers then play the page, by calling
 * a handler, emitting a message or reading what the window was sent. The folder is a real one,
 * made anew for each call, and removing it is left to the test.
 */
import { EventEmitter } from "node:events";
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { vi } from "vitest";
import type { DesktopChannel } from "@/lib/desktop-channels";
import { silentTelemetry } from "@/telemetry/host/silent";
import type { Host } from "../context";
import { Desktop } from "../toolkit/chromium/desktop";
import type { CaptureSource } from "../toolkit/types/session";

const page = "https://ulmera.test/index.html";
/**
 * The sender used unless a test passes another: a top frame that shows the host's own page.
 */
const asker = { senderFrame: { url: page, parent: null } };

/** A host whose window, system and pages are a test's. */
export function fakeHost() {
  const userData = mkdtempSync(join(tmpdir(), "ulmera-host-"));
  const handlers = new Map<string, (asker: unknown, data: unknown) => unknown>();
  const messages = Object.assign(new EventEmitter(), {
    handle: (channel: string, handler: (asker: unknown, data: unknown) => unknown) =>
      void handlers.set(channel, handler),
  });
  const session = Object.assign(new EventEmitter(), {
    capture: (_request: object, _answer: (streams: object) => void) => {},
    setDisplayMediaRequestHandler(handler: typeof session.capture) {
      session.capture = handler;
    },
  });
  const webContents = Object.assign(new EventEmitter(), {
    send: vi.fn(),
    downloadURL: vi.fn(),
    isLoading: vi.fn(() => false),
  });
  const window = { webContents, isDestroyed: () => false, isFocused: () => false };
  const sources: CaptureSource[] = [];
  const log = vi.fn();
  const desktop = new Desktop(userData);
  const app = Object.assign(new EventEmitter(), {
    isPackaged: false,
    isReady: () => true,
    hasSingleInstanceLock: vi.fn(() => true),
    quit: vi.fn(),
    // Gives a path below the temporary folder without creating it. Even "userData" leads to a
    // subfolder, not to the host's own folder.
    getPath: (name: string) => join(userData, name),
    getAppPath: () => userData,
  });
  // The cast hides from the compiler which members are absent. Flags such as isQuitting start out
  // undefined, which reads as false.
  const host = {
    userData,
    log,
    telemetry: silentTelemetry,
    setup: { page, bridge: "", args: [], env: {} },
    mainWindow: window,
    toolkit: {
      ipcMain: messages,
      session: { defaultSession: session },
      app,
      BrowserWindow: { getAllWindows: () => [window], getFocusedWindow: () => null },
      desktopCapturer: {
        // Filters when called, by how an id begins, so a test may fill the list later;
        // "screen:0:0" answers to the type "screen".
        getSources: async ({ types }: { types: string[] }) =>
          sources.filter(({ id }) => types.some((type) => id.startsWith(type))),
      },
      shell: desktop.shell,
      dialog: desktop.dialog,
      safeStorage: desktop.safeStorage,
      globalShortcut: desktop.globalShortcut,
    },
  } as unknown as Host;
  return {
    host,
    app,
    desktop,
    log,
    session,
    sources,
    /** What the page was told, by name. */
    told: (name: string) =>
      webContents.send.mock.calls.flatMap(([channel, news]) => (channel === name ? [news] : [])),
    // Being async, it turns a handler's throw into a rejection. A channel without a handler gives
    // undefined.
    ask: async (channel: DesktopChannel, data?: unknown, by: object = asker) =>
      handlers.get(channel)?.(by, data),
    say: (name: string, data: unknown, by: object = asker) => messages.emit(name, by, data),
    webContents,
  };
}
