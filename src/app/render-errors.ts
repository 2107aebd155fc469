/*
 * Sends the errors that React meets while drawing to the console and to telemetry, with a group
 * and a flag that tells handled ones apart.
 */
import type { ErrorInfo, RootOptions } from "react-dom/client";
import { appTelemetry } from "@/telemetry/app-telemetry";

const RENDER_ERROR_GROUP = "ui.render";
const RECOVERED_ERROR_GROUP = "ui.render.recovered";
export const ROUTE_ERROR_GROUP = "ui.route";

/**
 * The first call fixes group and flag, the second is the hook that React calls.
 */
const report =
  (groupKey: string, handled: boolean) =>
  (error: unknown, { componentStack }: ErrorInfo): void => {
    // Own hooks replace React's default logging, so without this line the console would stay
    // silent.
    console.error(error);
    const extensions = { "react.component_stack": { componentStack: componentStack ?? "" } };
    appTelemetry.capture(error, { handled, groupKey, extensions });
  };

/** What becomes of errors while the page is drawn. */
export const renderErrorHooks: RootOptions = {
  onCaughtError: report(RENDER_ERROR_GROUP, true),
  onUncaughtError: report(RENDER_ERROR_GROUP, false),
  onRecoverableError: report(RECOVERED_ERROR_GROUP, true),
};
