/* What an error report holds: how it reaches the collector, so no name here may change. */

export type Json = null | boolean | number | string | readonly Json[] | JsonObject;
export type JsonObject = { readonly [key: string]: Json };

export type DiagnosticStage = "capture" | "serialize" | "validate" | "read";

/** Something that failed while a record was made, and was left out for it. */
export type DiagnosticRecord = { readonly code: string; readonly stage: DiagnosticStage };

export type CapturedValue =
  | { readonly status: "ok"; readonly value: Json }
  | { readonly status: "error"; readonly error: DiagnosticRecord };

/** What a source said of itself at one moment. */
export type StateSourceSnapshot = {
  readonly name: string;
  readonly registrationId: string;
  readonly capturedAtUnixNano: string;
  readonly monotonicMs: number;
} & CapturedValue;

export type TraceLink = {
  readonly traceId: string;
  readonly spanId: string;
  readonly traceFlags: number;
  /** Whether the caller named the context, or it was the running one. */
  readonly origin: "explicit" | "active";
};

export type HistoryItem = {
  readonly id: string;
  readonly sequence: number;
  readonly timestampUnixNano: string;
  readonly monotonicMs: number;
  readonly trace?: TraceLink;
} & (
  | { readonly kind: "breadcrumb"; readonly name: string; readonly data?: CapturedValue }
  | { readonly kind: "state"; readonly snapshot: StateSourceSnapshot }
);

export type RetainedHistory = {
  readonly enabled: boolean;
  readonly sinceUnixNano: string;
  /** Left out since then, by age or number. */
  readonly evictedCount: number;
  /** Of snapshots only: left out to keep them small. */
  readonly truncatedCount?: number;
  /** The oldest first. */
  readonly items: readonly HistoryItem[];
};

/** How an error was caught. */
export type Mechanism = "manual" | "window.error" | "unhandledrejection";

export type ExceptionLocation = {
  readonly url?: string;
  readonly line: number;
  readonly column: number;
};

/** One error, with those that caused it. */
export type ExceptionNode = {
  readonly type?: string;
  readonly message?: string;
  readonly stacktrace?: string;
  /** Why something of it is missing. */
  readonly incomplete?: "limit" | "cycle" | "unreadable";
  readonly cause?: ExceptionNode;
  readonly errors?: readonly ExceptionNode[];
};

export type ExceptionData = ExceptionNode & {
  readonly mechanism: Mechanism;
  readonly handled?: boolean;
  readonly location?: ExceptionLocation;
};

type Runtime = { readonly id: string; readonly sequence: number };

export type AppDebugException = {
  readonly schema: "app-debug";
  readonly schemaVersion: 1;
  readonly kind: "exception";
  readonly eventId: string;
  readonly timestampUnixNano: string;
  readonly monotonicMs: number;
  readonly runtime: Runtime;
  readonly exception: ExceptionData;
  readonly trace?: TraceLink;
  readonly state: {
    readonly sources: readonly StateSourceSnapshot[];
    readonly inline?: CapturedValue;
  };
  readonly history: RetainedHistory;
  readonly groupKey?: string;
  readonly extensions?: JsonObject;
  readonly diagnostics: readonly DiagnosticRecord[];
};

export type AppDebugSnapshot = {
  readonly schema: "app-debug";
  readonly schemaVersion: 1;
  readonly kind: "snapshot";
  readonly snapshotId: string;
  readonly timestampUnixNano: string;
  readonly monotonicMs: number;
  readonly runtime: Runtime;
  readonly trace?: TraceLink;
  readonly state: { readonly sources: readonly StateSourceSnapshot[] };
  readonly history: RetainedHistory;
  readonly diagnostics: readonly DiagnosticRecord[];
};
