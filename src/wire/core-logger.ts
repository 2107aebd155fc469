/**
 * Filters log messages by level and passes the rest to a replaceable sink, by default the console.
 * The level methods and `coreLog` all lead to `emit` on a `CoreLogger`, the one place where the
 * threshold is applied. Level and sink are mutable, so a change to the shared `coreLogger` also
 * affects `coreLog`.
 */
export const LogLevel = { Debug: 0, Info: 1, Warn: 2, Error: 3, Off: 4 } as const;
export type LogLevel = (typeof LogLevel)[keyof typeof LogLevel];

export type LogSink = (level: LogLevel, scope: string, message: string, data?: object) => void;

/**
 * Debug and info both go to `console.log`.
 */
export const consoleSink: LogSink = (level, scope, message, data) => {
  const write =
    level === LogLevel.Error ? console.error : level === LogLevel.Warn ? console.warn : console.log;
  write(`[ulmera:${scope}] ${message}`, data ?? "");
};

/** The console log of the client core. */
export class CoreLogger {
  level: LogLevel = LogLevel.Warn;
  sink: LogSink = consoleSink;

  setLevel(level: LogLevel): void {
    this.level = level;
  }

  setSink(sink: LogSink): void {
    this.sink = sink;
  }

  /**
   * At the default `Warn` (2), info (1) is dropped and error (3) passes. `Off` is checked
   * separately because a message of level 4 would otherwise pass.
   */
  emit(level: LogLevel, scope: string, message: string, data?: object): void {
    if (this.level !== LogLevel.Off && level >= this.level) this.sink(level, scope, message, data);
  }

  debug(scope: string, message: string, data?: object): void {
    this.emit(LogLevel.Debug, scope, message, data);
  }

  info(scope: string, message: string, data?: object): void {
    this.emit(LogLevel.Info, scope, message, data);
  }

  warn(scope: string, message: string, data?: object): void {
    this.emit(LogLevel.Warn, scope, message, data);
  }

  error(scope: string, message: string, data?: object): void {
    this.emit(LogLevel.Error, scope, message, data);
  }
}

export const coreLogger = new CoreLogger();

/**
 * Packs the extra arguments into one object, since a sink takes a single `data`.
 */
const logCore =
  (level: LogLevel) =>
  (message: string, ...data: unknown[]) =>
    coreLogger.emit(level, "core", message, { data });

/** The logger of everything in the core that has no scope of its own. */
export const coreLog = {
  debug: logCore(LogLevel.Debug),
  info: logCore(LogLevel.Info),
  warn: logCore(LogLevel.Warn),
  error: logCore(LogLevel.Error),
};
