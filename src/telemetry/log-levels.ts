export type LogLevelName = "debug" | "info" | "warn" | "error";

/** As the collector counts them. */
export const severities: Readonly<Record<LogLevelName, number>> = {
  debug: 5,
  info: 9,
  warn: 13,
  error: 17,
};
