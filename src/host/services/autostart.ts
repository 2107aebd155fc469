import { existsSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { isRecord } from "@/lib/is-record";
import { messageOf } from "@/lib/message-of";
import type { Host } from "../context";
import { readPrefs, writePrefs } from "../data/prefs";
import { handleIpc } from "../messages";

/** Among the arguments of a start that shall stay in the tray. */
export const START_MINIMIZED_FLAG = "--ulmera-start-minimized";

const linuxAutostartPath = ({ setup }: Host) =>
  join(setup.env.XDG_CONFIG_HOME || join(homedir(), ".config"), "autostart", "ulmera.desktop");

function linuxEntry({ toolkit, setup }: Host, isMinimized: boolean): string {
  const { app } = toolkit;
  const command = [
    // An image is mounted somewhere else each time; its own path stays.
    setup.env.APPIMAGE || app.getPath("exe"),
    ...(app.isPackaged ? [] : [app.getAppPath()]),
    ...(isMinimized ? [START_MINIMIZED_FLAG] : []),
  ];
  return [
    "[Desktop Entry]",
    "Type=Application",
    "Name=Ulmera",
    `Exec=${command.map((part) => (/\s/.test(part) ? `"${part}"` : part)).join(" ")}`,
    "Terminal=false",
    "X-GNOME-Autostart-enabled=true",
    "",
  ].join("\n");
}

function applyLinuxAutoStart(host: Host, isOn: boolean, isMinimized: boolean): void {
  const path = linuxAutostartPath(host);
  try {
    if (!isOn) {
      rmSync(path, { force: true });
      return;
    }
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, linuxEntry(host, isMinimized));
  } catch (error) {
    host.log("runtime", "error", `Failed to update XDG autostart: ${messageOf(error)}`);
  }
}

function applyAutoStart(host: Host, isOn: boolean, isMinimized: boolean): void {
  if (process.platform === "linux") {
    applyLinuxAutoStart(host, isOn, isMinimized);
    return;
  }
  // macOS takes no arguments; there it is decided at the start.
  const args = process.platform === "win32" && isMinimized ? [START_MINIMIZED_FLAG] : [];
  host.toolkit.app.setLoginItemSettings({ openAtLogin: isOn, args });
}

/** The system knows best: people switch programs off there too. */
function osAutoStartEnabled(host: Host): boolean {
  try {
    if (process.platform === "linux") return existsSync(linuxAutostartPath(host));
    const item = host.toolkit.app.getLoginItemSettings();
    return process.platform === "win32" ? item.executableWillLaunchAtLogin : item.openAtLogin;
  } catch {
    return false;
  }
}

/** Whether this start leaves the window in the tray. */
export function shouldStartHidden(host: Host): boolean {
  if (host.setup.args.includes(START_MINIMIZED_FLAG)) return true;
  if (process.platform !== "darwin") return false;
  try {
    const { wasOpenedAtLogin } = host.toolkit.app.getLoginItemSettings();
    return wasOpenedAtLogin && readPrefs(host).autoStartMinimized === true;
  } catch {
    return false;
  }
}

export function offerAutostart(host: Host): void {
  handleIpc(host, "get_autostart_prefs", () => ({
    autoStart: osAutoStartEnabled(host),
    startMinimized: readPrefs(host).autoStartMinimized === true,
  }));
  handleIpc(host, "set_autostart_prefs", (data) => {
    const wanted = isRecord(data) ? data : {};
    const autoStart = Boolean(wanted.autoStart);
    const startMinimized = autoStart && Boolean(wanted.startMinimized);
    writePrefs(host, { autoStartMinimized: startMinimized });
    applyAutoStart(host, autoStart, startMinimized);
    return { autoStart: osAutoStartEnabled(host), startMinimized };
  });
}
