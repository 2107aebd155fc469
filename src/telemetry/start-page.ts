import { appTelemetry, ensureTelemetryStarted, type PageTelemetryFactory } from "./app-telemetry";
import { watchUnhandled } from "./errors/unhandled";

/** What breaks before telemetry runs is told once it does. Gives the function that says so. */
function watchStart(): () => void {
  const early: unknown[] = [];
  const stop = watchUnhandled((error) => early.push(error));
  return () => {
    stop?.();
    for (const error of early.splice(0)) appTelemetry.capture(error, { handled: false });
  };
}

/**
 * Starts the application once telemetry runs, or once it is known that it won't, so that the start
 * itself is observed. The code of both loads at the same time.
 */
export async function startPage(
  loadApplication: () => Promise<() => void>,
  createClient?: PageTelemetryFactory,
): Promise<void> {
  const tellEarlyErrors = watchStart();
  try {
    const application = loadApplication();
    const [startApplication] = await Promise.all([
      application,
      ensureTelemetryStarted(createClient, application).then(tellEarlyErrors),
    ]);
    startApplication();
    appTelemetry.event("app.bootstrap.completed");
  } catch (error) {
    console.error(error);
    // The app's code may be refused before telemetry runs.
    await ensureTelemetryStarted(createClient);
    appTelemetry.capture(error, { handled: false, groupKey: "app.bootstrap" });
  }
}
