/*
 * Gives startPage a loader that fetches the app's code and the start texts side by side, and
 * returns the step that starts the app.
 */
import { loadTexts } from "@/i18n/load-texts";
import type { PageTelemetryFactory } from "@/telemetry/app-telemetry";
import { startPage } from "@/telemetry/start-page";

const createTelemetry: PageTelemetryFactory = async (options) =>
  (await import("@/telemetry/page/client")).createAppTelemetry(options);

void startPage(async () => {
  const [{ startApp }, texts] = await Promise.all([import("./main"), loadTexts("start")]);
  return () => startApp(texts);
}, createTelemetry);
