import { appTelemetry, ensureTelemetryStarted, type PageTelemetryFactory } from "./app-telemetry";

/**
 * Loads the application once telemetry runs, or once it is known that it won't, so that the start
 * itself is observed.
 */
export async function startPage(
  loadApplication: () => Promise<unknown>,
  createClient?: PageTelemetryFactory,
): Promise<void> {
  await ensureTelemetryStarted(createClient);
  try {
    await loadApplication();
    appTelemetry.event("app.bootstrap.completed");
  } catch (error) {
    appTelemetry.capture(error, { handled: false, groupKey: "app.bootstrap" });
    console.error(error);
  }
}
