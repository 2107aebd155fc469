import type { LogLevelName } from "../log-levels";
import type { Attributes } from "../operations";
import type { TraceCarrier } from "../trace-carrier";

/** "telemetry-config.json", which the build writes beside the host's script. */
export type DesktopTelemetryConfig = {
  readonly enabled: boolean;
  /** Nothing leaves the program without an absolute address. */
  readonly endpoint: string;
  readonly version: string;
  readonly commit: string;
  readonly environment: string;
};

/** Something that takes time in the host, and what starts inside it. */
export type DesktopOperation = {
  readonly carrier: TraceCarrier;
  run<T>(work: () => T): T;
  /** Whoever is silent for a minute counts as stuck. */
  progress(attributes?: Attributes): void;
  /** Only the first call counts. */
  end(error?: unknown, isCancelled?: boolean): void;
};

/** What the desktop host tells its makers. Nothing of it ever throws. */
export type DesktopTelemetry = {
  start(name: string, attributes?: Attributes): DesktopOperation;
  /** Runs something as an operation; what it throws is passed on. */
  run<T>(name: string, work: () => T | Promise<T>, carrier?: unknown): Promise<T>;
  event(name: string, attributes?: Attributes): void;
  /** Read when an error is reported. Gives the function that forgets it. */
  state(name: string, read: () => unknown): () => void;
  capture(error: unknown, group?: string): void;
  log(namespace: string, level: LogLevelName, message: string, data?: unknown): void;
  flush(): Promise<void>;
  /** One promise for all who ask. What is recorded later goes nowhere. */
  shutdown(): Promise<void>;
};
