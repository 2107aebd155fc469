import type { Host } from "./context";
import { handleIpc, hearPages } from "./messages";
import { getResourcePath } from "./resources";
import { relaunch } from "./restart";

const secondFlushMs = 1000;

/** Answers what pages want to know of the program itself, and do with it. */
export function offerProgram(host: Host): void {
  const { toolkit, log, logFile } = host;
  const { app, shell, session } = toolkit;
  handleIpc(host, "get_app_version", () => app.getVersion());
  handleIpc(host, "get_resource_path", (path) => {
    if (typeof path !== "string") throw new Error("get_resource_path needs a path");
    return getResourcePath(host, path);
  });
  handleIpc(host, "open_logs_folder", async () => {
    if (await shell.openPath(logFile.path)) shell.showItemInFolder(logFile.path);
  });
  handleIpc(host, "relaunch_app", () => {
    relaunch(host);
    app.quit();
  });
  handleIpc(host, "emulate_crash", () => {
    log("runtime", "warn", "Crash emulation requested — killing all app processes");
    for (const { pid } of app.getAppMetrics()) {
      if (pid !== process.pid) kill(pid);
    }
    kill(process.pid);
  });

  let again: NodeJS.Timeout | undefined;
  handleIpc(host, "flush_storage", () => {
    const flush = () => session.defaultSession.flushStorageData();
    flush();
    // What the page wrote just before may come by another way, and later than this request.
    clearTimeout(again);
    again = setTimeout(flush, secondFlushMs);
    again.unref();
  });

  hearPages(host, "set_verbose_logs", (wanted) => {
    const isVerbose = wanted === true;
    if (!logFile.setVerbose(isVerbose)) return;
    log("runtime", "info", `Verbose logs ${isVerbose ? "enabled" : "disabled"} (beta cycle)`);
  });
  hearPages(host, "toggle_f12_devtools", (isOn) => {
    host.enableF12DevTools = isOn === true;
  });
}

function kill(pid: number): void {
  try {
    process.kill(pid, "SIGKILL");
  } catch {
    // It has ended by itself.
  }
}
