import type { Host } from "../context";
import type { Tray } from "../toolkit/types/system";
import { focusMainWindow } from "./links";
import { iconOf } from "./main-window";

/** The program lives there while its window is closed. */
export function createTray(host: Host): Tray {
  const { Tray, Menu, app } = host.toolkit;
  const tray = new Tray(iconOf(host));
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
