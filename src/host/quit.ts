import type { Host } from "./context";
import type { SessionGuard } from "./data/session-guard";

/*
 * running → before-quit → windows close → will-quit, held back while telemetry sends what it has →
 * will-quit again → end. An installer of a new version is never held back.
 */

const longestDrainMs = 3000;

/** Ends the program with nothing lost. */
export function watchQuit(host: Host, guard: SessionGuard): void {
  const { app, globalShortcut } = host.toolkit;
  let drain: "none" | "running" | "over" = "none";
  app.on("before-quit", () => {
    host.isQuitting = true;
    // The second round of a quit that was held back finds telemetry ended.
    host.telemetry.event("desktop.quitting");
  });
  app.on("will-quit", (event) => {
    if (drain !== "over" && !host.installingUpdate) {
      event.preventDefault();
      if (drain === "running") return;
      drain = "running";
      const goOn = () => {
        if (drain === "over") return;
        drain = "over";
        clearTimeout(deadline);
        app.quit();
      };
      const deadline = setTimeout(goOn, longestDrainMs);
      host.telemetry.shutdown().then(goOn, goOn);
      return;
    }
    // A second program may end before that, and is refused then.
    if (app.isReady()) globalShortcut.unregisterAll();
    // Otherwise the run that it watches is another program's: an older one, or the next version.
    if (app.hasSingleInstanceLock()) guard.endSessionGuard();
  });
}

/** The first signal ends the program as its own menu would. A later one would cut off what it writes. */
export function quitOnSignals({ toolkit, log }: Host, runtime: NodeJS.Process): void {
  let isRequested = false;
  for (const signal of ["SIGINT", "SIGTERM"] as const) {
    runtime.on(signal, () => {
      if (isRequested) return;
      isRequested = true;
      log("runtime", "info", `${signal} received — quitting`);
      toolkit.app.quit();
    });
  }
}
