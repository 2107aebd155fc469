import type { Attributes, SpanContext, SpanKind, SpanStatusCode } from "@opentelemetry/api";
import type { LogRecord } from "@opentelemetry/api-logs";
import type { DeliverySnapshot } from "@/lib/telemetry/delivery";
import type { CollectorRequest } from "../collector";

/* What the page and the thread that puts its telemetry together say to each other: plain values. */

/** A span's place, as text where the original has methods. */
export type ToldContext = Omit<SpanContext, "traceState"> & { readonly traceState?: string };

export type ToldLog = Omit<LogRecord, "context" | "timestamp"> & {
  readonly at: number;
  readonly span?: ToldContext;
};

export type ToldSpan = {
  readonly name: string;
  readonly kind?: SpanKind;
  readonly context: ToldContext;
  readonly parent?: ToldContext;
  readonly links: readonly ToldContext[];
  readonly attributes: Attributes;
  readonly status?: SpanStatusCode;
  readonly startedAt: number;
  readonly endedAt: number;
};

export type ToldSignals = {
  readonly logs: ToldLog[];
  readonly spans: ToldSpan[];
  readonly durations: (readonly [ms: number, attributes: Attributes | undefined])[];
  /** How many events there were, by their kind. */
  readonly events: Map<string, number>;
  losses: number;
};

export type SignalsRequest = {
  readonly told: ToldSignals;
  /** What is asked for besides, and the number that its answer bears. */
  readonly wanted?: { readonly number: number; readonly what: "flush" | "shutdown" };
};

export type SignalsAnswer = {
  /** How sending goes so far. */
  readonly delivery: DeliverySnapshot;
  readonly done?: number;
};

/** What the thread has encoded, for the page to send. */
export type ThreadSending = {
  readonly request: CollectorRequest;
  /** Gets what the collector answers. */
  readonly answerTo: MessagePort;
};

export type ThreadMessage = SignalsAnswer | ThreadSending;
