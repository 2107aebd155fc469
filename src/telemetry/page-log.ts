import { appTelemetry } from "./app-telemetry";
import type { LogLevelName } from "./log-levels";

/** The page's one logger: a console line and a telemetry record. Messages begin with a "[area]". */
export function pageLog(
  channel: string,
  level: LogLevelName,
  message: string,
  fields: object = {},
): void {
  console[level](message, fields);
  appTelemetry.log(channel, level, message, fields);
}
