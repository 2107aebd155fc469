import { appTelemetry, ensureTelemetryStarted, type PageTelemetryFactory } from "./app-telemetry";

/**
 * Starts the application once telemetry runs, or once it is known that it won't, so that the start
 * itself is observed. The code of both loads at the same time.
 */
export async function startPage(
  loadApplication: () => Promise<() => void>,
  createClient?: PageTelemetryFactory,
): Promise<void> {
  try {
    const application = loadApplication();
    const [startApplication] = await Promise.all([
      application,
      ensureTelemetryStarted(createClient, application),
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
