/*
 * Makes the main window and decides what becomes of it. The frame is chosen by platform and
 * preference, listeners are attached, and then the page is loaded, so that they hear its first
 * events. The host holds the current window and the flags that the listeners read: closing hides
 * the window unless the host is quitting, and a crashed page is reloaded or, in a crash loop,
 * local data is reset and the program restarted. Requests that act on the window look it up each
 * time, because a change of frame replaces it.
 */
import { join } from "node:path";
import { isRecord } from "@/lib/is-record";
import type { LogLevelName } from "@/telemetry/log-levels";
import { type Host, liveWindow } from "../context";
import { performLocalReset } from "../data/local-reset";
import type { SessionGuard } from "../data/session-guard";
import { handleIpc } from "../messages";
import { isOwnPage } from "../own-page";
import { restartNow } from "../restart";
import type { Preventable, ProcessEnd } from "../toolkit/types/app";
import type { ToolkitWindow, WindowOptions } from "../toolkit/types/window";
import { loadFramePrefs, saveFramePrefs } from "./frame-prefs";
import { openExternally, ulmeraUrlToRoute } from "./links";

/** After these ends a page comes back; others were meant. */
const crashes = ["crashed", "oom", "killed"];
/** How the engine says that a load was given up for another one. */
const abortedLoad = -3;

export const iconOf = ({ toolkit, isDev }: Host): string =>
  join(toolkit.app.getAppPath(), isDev ? "public" : "dist/page", "assets/icons/logo.png");

/** The frame that the system draws, as far as there is one. */
function frameOf(host: Host): { isFrameless: boolean; options: Partial<WindowOptions> } {
  // The page learns from isFrameless that the system draws no ordinary frame, so it has to agree
  // with the options. Outside Windows and macOS, a preference of true gives isFrameless false and
  // frame true.
  switch (process.platform) {
    case "win32":
      return {
        isFrameless: true,
        options: {
          titleBarStyle: "hidden",
          titleBarOverlay: { color: "#00000000", symbolColor: "#ffffff", height: 32 },
        },
      };
    case "darwin":
      return { isFrameless: true, options: { titleBarStyle: "hiddenInset" } };
    default: {
      const { linuxNativeFrame } = loadFramePrefs(host);
      return { isFrameless: !linuxNativeFrame, options: { frame: linuxNativeFrame } };
    }
  }
}

/** Where the window begins: a link that came before it needs no message. */
function startOf({ setup, pendingDeepLink }: Host): string {
  const route = pendingDeepLink && ulmeraUrlToRoute(pendingDeepLink);
  return route ? `${setup.page}#${route}` : setup.page;
}

/** Opens the window. It stays on the program's own page, and comes back when that crashes. */
export function createWindow(
  host: Host,
  guard: SessionGuard,
  { isHidden = false } = {},
): ToolkitWindow {
  const { isFrameless, options } = frameOf(host);
  const window = new host.toolkit.BrowserWindow({
    width: 1200,
    height: 800,
    minWidth: 1200,
    minHeight: 800,
    show: !isHidden,
    icon: iconOf(host),
    ...options,
    webPreferences: {
      preload: host.setup.bridge,
      contextIsolation: true,
      sandbox: true,
      nodeIntegration: false,
      additionalArguments: [`--ulmera-frameless=${isFrameless ? 1 : 0}`],
    },
  });
  host.mainWindow = window;
  window.removeMenu();
  guardNavigation(host, window);
  if (process.platform === "win32") window.setThumbarButtons([]);
  window.webContents.on("before-input-event", (event, { type, key }) => {
    // Acting on keyDown alone keeps one press from toggling twice, as letting go of the key sends
    // an event too.
    if (type !== "keyDown" || key !== "F12" || !host.enableF12DevTools) return;
    event.preventDefault();
    const page = window.webContents;
    if (page.isDevToolsOpened()) page.closeDevTools();
    else page.openDevTools({ mode: "detach" });
  });
  window.webContents.on("render-process-gone", (_event, end) => {
    if (!window.isDestroyed()) void recover(host, guard, window, end);
  });
  tellOfWindow(host, window);

  // Closing just hides the window, and the program goes on. Whoever wants it to end has to set
  // isQuitting first.
  window.on("close", (event) => {
    if (host.isQuitting) return;
    event.preventDefault();
    window.hide();
  });
  // Windows ends its programs without asking them to quit. The page may be the first to go.
  window.on("session-end", () => {
    // From here on a page killed by the shutdown is not taken for a crash, and the window no
    // longer refuses to close.
    host.isQuitting = true;
    guard.endSessionGuard();
  });
  window.on("closed", () => {
    // A window that took its place stays.
    if (host.mainWindow === window) host.mainWindow = null;
  });
  // What fails to load is told by an event.
  window.loadURL(startOf(host)).catch(() => {});
  // Cleared once the address has been built from it, or the next window would open the same link
  // again.
  host.pendingDeepLink = null;
  return window;
}

function guardNavigation(host: Host, { webContents }: ToolkitWindow): void {
  const guard = (event: Preventable & { url: string }) => {
    // Moves within the program's own page pass. Any other is stopped and offered to the system,
    // which gets it if its scheme is allowed.
    if (isOwnPage(event.url, host.setup.page)) return;
    event.preventDefault();
    openExternally(host, event.url);
  };
  webContents.on("will-navigate", guard);
  webContents.on("will-redirect", guard);
  // A page can't open a second window; the address it wanted goes the same way as a foreign link.
  webContents.setWindowOpenHandler(({ url }) => {
    openExternally(host, url);
    return { action: "deny" };
  });
}

async function recover(
  host: Host,
  guard: SessionGuard,
  { webContents }: ToolkitWindow,
  { reason, exitCode }: ProcessEnd,
): Promise<void> {
  const { telemetry, log } = host;
  // Told before it is decided whether the page comes back, so a kill at shutdown still leaves an
  // event and an error.
  telemetry.event("desktop.renderer.gone", { reason, exitCode });
  if (reason !== "clean-exit") {
    const error = new Error(`Renderer process terminated: ${reason} (${exitCode})`);
    telemetry.capture(error, "desktop.renderer.gone");
  }
  // A system that shuts down kills the program's pages together with it: no fault of theirs.
  if (!crashes.includes(reason) || host.isQuitting) return;
  log("runtime", "error", `Renderer process gone: ${reason}`);
  // Counted even with the guard switched off, which decides just what follows: a reset needs both
  // a loop and the guard, otherwise the page is reloaded.
  const isLoop = guard.recordRendererCrash();
  if (!isLoop || !host.crashGuardEnabled) {
    webContents.reload();
    return;
  }
  log("runtime", "warn", "Crash loop detected — resetting local data and relaunching");
  await performLocalReset(host, guard, { keepAuth: true });
  restartNow(host);
}

/** How pages call the levels of what they print. */
const levels: Readonly<Record<string, LogLevelName>> = {
  debug: "debug",
  warning: "warn",
  error: "error",
};

function tellOfWindow({ telemetry, logFile }: Host, window: ToolkitWindow): void {
  const { webContents } = window;
  // The page has a telemetry of its own.
  webContents.on("console-message", ({ level, message }) =>
    logFile.writeFromPage(levels[level] ?? "info", message),
  );
  window.on("focus", () => {
    telemetry.event("desktop.window.focus");
    // Ends a flashing that asked for attention, now that the window has it.
    window.flashFrame(false);
  });
  const tell = (name: string) => () => telemetry.event(`desktop.window.${name}`);
  window.on("blur", tell("blur"));
  window.on("show", tell("show"));
  window.on("hide", tell("hide"));
  window.on("minimize", tell("minimize"));
  window.on("maximize", tell("maximize"));
  window.on("unmaximize", tell("unmaximize"));
  window.on("restore", tell("restore"));
  window.on("unresponsive", () =>
    telemetry.capture(new Error("Renderer is unresponsive"), "desktop.renderer.unresponsive"),
  );
  window.on("responsive", () => telemetry.event("desktop.renderer.responsive"));
  webContents.on("did-finish-load", () => telemetry.event("desktop.renderer.loaded"));
  webContents.on("did-fail-load", (_event, code, description, _url, isMainFrame) => {
    // A failed load leaves an event in either case, but one given up for another, code -3, makes
    // no error.
    telemetry.event("desktop.renderer.load.failed", { code, isMainFrame });
    if (code === abortedLoad) return;
    const error = new Error(`Renderer load failed: ${code} ${description}`);
    telemetry.capture(error, "desktop.renderer.load");
  });
  webContents.on("preload-error", (_event, _path, error) =>
    telemetry.capture(error, "desktop.preload"),
  );
}

/** Answers the page's own title bar, and the choice of its frame. */
export function offerWindow(host: Host, guard: SessionGuard): void {
  const { telemetry } = host;
  telemetry.state("desktop.window", () => {
    const window = liveWindow(host);
    return {
      exists: window !== null,
      visible: window?.isVisible() ?? false,
      focused: window?.isFocused() ?? false,
      minimized: window?.isMinimized() ?? false,
      quitting: host.isQuitting,
      recreating: host.recreatingWindow,
    };
  });
  handleIpc(host, "window_minimize", () => liveWindow(host)?.minimize());
  // Passes through the close listener, so it hides the window unless the host is quitting.
  handleIpc(host, "window_close", () => liveWindow(host)?.close());
  handleIpc(host, "window_maximize_toggle", () => {
    const window = liveWindow(host);
    if (!window) return false;
    if (window.isMaximized()) window.unmaximize();
    else window.maximize();
    // The state after the switch; false also stands for no window.
    return window.isMaximized();
  });
  handleIpc(host, "set_title_bar_overlay", (data) => {
    if (process.platform !== "win32" || !isRecord(data)) return;
    const { color, symbolColor } = data;
    if (typeof color !== "string" || typeof symbolColor !== "string") return;
    liveWindow(host)?.setTitleBarOverlay({ color, symbolColor });
  });
  handleIpc(host, "get_window_frame_prefs", () => loadFramePrefs(host));
  handleIpc(host, "set_window_frame_prefs", (data) => {
    if (!isRecord(data)) throw new Error("set_window_frame_prefs needs a record");
    // A record without this field counts as a no to the system's frame.
    const linuxNativeFrame = Boolean(data.linuxNativeFrame);
    // Read before saving, as the comparison would otherwise meet the new value on both sides.
    const hasChanged = linuxNativeFrame !== loadFramePrefs(host).linuxNativeFrame;
    saveFramePrefs(host, { linuxNativeFrame });
    // On Windows and macOS the frame doesn't depend on this choice, so it is just saved.
    if (hasChanged && process.platform === "linux") replaceWindow(host, guard);
  });
}

/** A frame is chosen when a window is made. The new one comes first: without any the program ends. */
function replaceWindow(host: Host, guard: SessionGuard): void {
  const old = liveWindow(host);
  // Without a window the saved choice is enough: the next one reads it when it is made.
  if (!old) return;
  host.recreatingWindow = true;
  try {
    const [bounds, isMaximized] = [old.getBounds(), old.isMaximized()];
    // Takes the old window's place on the host at once, so the old one's closed listener leaves
    // the host alone.
    const next = createWindow(host, guard);
    next.setBounds(bounds);
    if (isMaximized) next.maximize();
    // Unlike close, destroy sends no close event, whose listener would hide the old window and
    // keep it alive.
    old.destroy();
  } finally {
    host.recreatingWindow = false;
  }
}
