import type { Host } from "../context";
import type { Tray } from "../toolkit/types/system";
import { focusMainWindow } from "./links";
import { iconOf } from "./main-window";

/** The menu bar of macOS shows pictures as large as they are, and finds the one for fine screens itself. */
const trayIconOf = (host: Host) =>
  process.platform === "darwin" ? iconOf(host).replace("logo.png", "tray.png") : iconOf(host);

/** The program lives there while its window is closed. */
export function createTray(host: Host): Tray {
  const { Tray, Menu, app } = host.toolkit;
  const tray = new Tray(trayIconOf(host));
  tray.setToolTip("Ulmera");
  tray.setContextMenu(
    Menu.buildFromTemplate([
      { label: "Show", click: () => focusMainWindow(host) },
      {
        label: "Quit",
        click() {
          host.isQuitting = true;
          app.quit();
        },
      },
    ]),
  );
  tray.on("click", () => focusMainWindow(host));
  return tray;
}
