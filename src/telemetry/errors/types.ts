import type { Context } from "@opentelemetry/api";
import type { LoggerProvider } from "@opentelemetry/api-logs";
import type { SnapshotLimits } from "./budget-snapshot";
import type { ExceptionLimits } from "./exception-reader";
import type { AppDebugSnapshot, DiagnosticRecord, ExceptionData, Json } from "./records";

/** What a value that enters a record is there for. */
export type ValueArea =
  "label" | "exception" | "source" | "breadcrumb" | "inline" | "extensions" | "attributes";

export type ErrorClientOptions = {
  readonly loggerProvider: LoggerProvider;
  readonly exceptionLimits?: ExceptionLimits;
  /** So many at once, then so many each second. */
  readonly rateLimit?: { readonly burst: number; readonly perSecond: number };
  readonly history?: {
    readonly enabled?: boolean;
    readonly maxEntries?: number;
    /** Null: they don't age. */
    readonly maxAgeMs?: number | null;
  };
  /** Sees everything before it enters a record. What comes back must be plain JSON. */
  readonly sanitize?: (
    value: Json,
    use: { readonly area: ValueArea; readonly name?: string },
  ) => unknown;
  /** Only exactly true lets an error be reported. */
  readonly filter?: (exception: ExceptionData) => boolean;
  /** Catch what nobody else does in the page's window. */
  readonly captureUnhandled?: boolean;
  readonly onDiagnostic?: (diagnostic: DiagnosticRecord) => void;
  readonly flush?: () => Promise<void>;
};

export type ContextOptions = { readonly context?: Context };

/** One moment, for people and for the order of things. */
export type Moment = { readonly unixMs: number; readonly monotonicMs: number };

/** `at` is for what is only told later. */
export type BreadcrumbOptions = ContextOptions & { readonly at?: Moment };

type Included = ContextOptions & {
  readonly includeHistory?: boolean;
  readonly includeRegisteredState?: boolean;
};

export type CaptureOptions = Included & {
  readonly handled?: boolean;
  readonly groupKey?: string;
  /** Told in the record as soon as the member is there, even without a value. */
  readonly state?: unknown;
  readonly serializeState?: (state: unknown) => unknown;
  readonly attributes?: object;
  readonly extensions?: object;
  readonly severityNumber?: number;
  readonly severityText?: string;
};

export type SnapshotOptions = Included & SnapshotLimits;

export type StateSource<State = unknown> = {
  readonly read: () => State;
  readonly serialize?: (state: State) => unknown;
};

export type CaptureResult =
  | { readonly status: "emitted"; readonly eventId: string }
  | {
      readonly status: "not_emitted";
      readonly reason: "closed" | "reentrant" | "filtered" | "emit_failed" | "encode_failed";
    };

export type HistoryResult =
  | { readonly status: "recorded"; readonly id: string }
  | {
      readonly status: "not_recorded";
      readonly reason: "closed_disabled_or_invalid" | "source_unavailable";
    };

export type SnapshotResult =
  | { readonly status: "ok"; readonly value: AppDebugSnapshot }
  | { readonly status: "unavailable"; readonly reason: "closed" | "reentrant" };

export type ErrorClientStats = {
  readonly snapshots: number;
  readonly attempted: number;
  readonly emitted: number;
  readonly filtered: number;
  readonly rateLimited: number;
  readonly failed: number;
  readonly reentrant: number;
  readonly lastCaptureMs: number;
  readonly maxCaptureMs: number;
  readonly historyEntries: number;
  readonly historyEvicted: number;
  /** How often each code came up. */
  readonly diagnostics: Readonly<Record<string, number>>;
};

/**
 * Turns errors into records for the collector, with what led to them and how things stood. Only wrong
 * options and `registerState` throw: what fails later ends in a result and a diagnostic.
 */
export type ErrorClient = {
  captureException(error: unknown, options?: CaptureOptions): CaptureResult;
  addBreadcrumb(name: string, data?: unknown, options?: BreadcrumbOptions): HistoryResult;
  /** Remembers what the source of that name says now. */
  recordState(name: string, options?: ContextOptions): HistoryResult;
  /** Gives the function that forgets the source. */
  registerState<State>(name: string, source: StateSource<State>): () => void;
  snapshot(options?: SnapshotOptions): SnapshotResult;
  clearHistory(): void;
  stats(): ErrorClientStats;
  flush(): Promise<void>;
  /** Runs at disposal, or at once when that has been. Gives the function that takes it back. */
  onDispose(cleanup: () => void): () => void;
  dispose(): void;
};
