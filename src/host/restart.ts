import type { Host } from "./context";
import { START_MINIMIZED_FLAG } from "./services/autostart";

/** What this start was called with stays behind: it could hide the new window, or follow an old link. */
export function relaunch({ toolkit, setup }: Host): void {
  const args = setup.args
    .slice(1)
    .filter((arg) => !arg.startsWith("ulmera://") && arg !== START_MINIMIZED_FLAG);
  const { APPIMAGE } = setup.env;
  toolkit.app.relaunch({ args, ...(APPIMAGE && { execPath: APPIMAGE }) });
}

export function restartNow(host: Host): void {
  relaunch(host);
  host.toolkit.app.exit();
}
