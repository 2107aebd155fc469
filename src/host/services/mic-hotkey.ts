/*
 * Lets a page choose one key combination that works across the desktop, and sends each press to
 * the first window as a message. The accelerator in force is kept in a closure; a new request
 * frees it before trying the next, so a failed attempt leaves no hotkey at all.
 */
import type { Host } from "../context";
import { handleIpc } from "../messages";

/** Keys as pages name them, and as the toolkit does. */
const keyNames: Readonly<Record<string, string>> = {
  Ctrl: "CommandOrControl",
  Meta: "Super",
  ArrowUp: "Up",
  ArrowDown: "Down",
  ArrowLeft: "Left",
  ArrowRight: "Right",
  Escape: "Esc",
};

/**
 * A key without an entry passes unchanged: of "Ctrl+Shift+M" only the first part is replaced.
 */
export const comboToAccelerator = (combo: string): string =>
  combo
    .split("+")
    .map((key) => keyNames[key] ?? key)
    .join("+");

/** One key of the whole desktop switches the microphone, whatever program is in front. */
export function offerMicHotkey(host: Host): void {
  const { toolkit, log, setup } = host;
  const { globalShortcut, BrowserWindow } = toolkit;
  let micAccelerator: string | null = null;
  const tell = () => BrowserWindow.getAllWindows()[0]?.webContents.send("mic_hotkey_pressed");

  handleIpc(host, "set_mic_hotkey", (combo) => {
    if (micAccelerator) globalShortcut.unregister(micAccelerator);
    micAccelerator = null;
    // An empty combo switches the hotkey off, as the old one has been freed by now.
    if (typeof combo !== "string" || !combo) return false;
    const accelerator = comboToAccelerator(combo);
    try {
      const isRegistered = globalShortcut.register(accelerator, tell);
      // Remembered only on success, so the next request doesn't unregister a key that was never
      // obtained.
      if (isRegistered) micAccelerator = accelerator;
      log(
        "hotkey",
        isRegistered ? "info" : "warn",
        `mic globalShortcut register: ${accelerator} → ${isRegistered}`,
        {
          sessionType: setup.env.XDG_SESSION_TYPE,
          registered: globalShortcut.isRegistered(accelerator),
        },
      );
      return isRegistered;
    } catch (error) {
      const message = `mic globalShortcut register failed: ${accelerator}`;
      log("hotkey", "error", message, { err: String(error) });
      return false;
    }
  });
}
