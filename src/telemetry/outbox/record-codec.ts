/*
 * Turns a log record into JSON text and rebuilds a record from such text. Encoding flattens the
 * nested parts: resource and scope become plain fields beside the body, and the trace state
 * becomes its serialized string, since a class instance would lose its methods in JSON. Decoding
 * parses, checks the flat shape, and only then builds the resource and the trace state again. Both
 * directions share the field names, so renaming one means changing the encoder, the checks, the
 * type and the decoder together.
 */
import type { HrTime, SpanContext } from "@opentelemetry/api";
import type { LogAttributes } from "@opentelemetry/api-logs";
import { TraceState } from "@opentelemetry/core";
import { resourceFromAttributes } from "@opentelemetry/resources";
import type { ReadableLogRecord } from "@opentelemetry/sdk-logs";
import { isRecord } from "@/lib/is-record";
import { materialize } from "../errors/materialize";

/**
 * Works one level deep, so the nested resource and span objects get calls of their own. Only
 * undefined goes; null, 0 and false stay.
 */
const present = (record: object) =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined));

/** A log record as text that a later load of the page can send. */
export function encodeErrorOutboxRecord(record: ReadableLogRecord): string {
  const { body, resource, instrumentationScope: scope, spanContext: span } = record;
  // Decoding accepts nothing but a string body, so a structured one is refused before it becomes
  // text that can't be read back.
  if (typeof body !== "string") throw new TypeError("outbox_requires_string_body");
  const saved = present({
    version: 1,
    hrTime: record.hrTime,
    hrTimeObserved: record.hrTimeObserved,
    body,
    eventName: record.eventName,
    severityText: record.severityText,
    severityNumber: record.severityNumber,
    attributes: record.attributes,
    droppedAttributesCount: record.droppedAttributesCount,
    resource: present(resource.attributes),
    resourceSchemaUrl: resource.schemaUrl,
    scope: scope.name,
    scopeSchemaUrl: scope.schemaUrl,
    scopeAttributes: scope.attributes,
    scopeDroppedAttributesCount: scope.droppedAttributesCount,
    scopeVersion: scope.version,
    spanContext:
      span &&
      present({
        traceId: span.traceId,
        spanId: span.spanId,
        traceFlags: span.traceFlags,
        isRemote: span.isRemote,
        traceState: span.traceState?.serialize(),
      }),
  });
  return JSON.stringify(materialize(saved));
}

const isCount = (value: unknown): value is number =>
  Number.isSafeInteger(value) && Number(value) >= 0;
/**
 * Seconds and nanoseconds: [5, 999999999] passes, [5, 1000000000] fails, as a full second belongs
 * in the first part.
 */
const isTime = (value: unknown): value is HrTime =>
  Array.isArray(value) &&
  value.length === 2 &&
  value.every(isCount) &&
  Number(value[1]) < 1_000_000_000;
const isUpTo = (value: unknown, most: number) => isCount(value) && value <= most;
/**
 * Null counts as neither missing nor text, so it fails.
 */
const isMissingOr = (value: unknown, type: "string" | "boolean") =>
  value === undefined || typeof value === type;

/**
 * Ids are lower-case hex, 32 digits for the trace and 16 for the span. The flags fit one byte,
 * hence 255.
 */
const isSpan = (span: unknown): boolean =>
  isRecord(span) &&
  /^[\da-f]{32}$/.test(String(span.traceId)) &&
  /^[\da-f]{16}$/.test(String(span.spanId)) &&
  isUpTo(span.traceFlags, 255) &&
  isMissingOr(span.traceState, "string") &&
  isMissingOr(span.isRemote, "boolean");

/** What the checks of `isSaved` leave of a parsed text. */
type ErrorOutboxRecord = Omit<
  ReadableLogRecord,
  "resource" | "instrumentationScope" | "spanContext"
> & {
  readonly resource: LogAttributes;
  readonly resourceSchemaUrl?: string;
  readonly scope: string;
  readonly scopeVersion?: string;
  readonly scopeSchemaUrl?: string;
  readonly scopeAttributes?: LogAttributes;
  readonly scopeDroppedAttributesCount?: number;
  /**
   * The trace state is still text at this stage.
   */
  readonly spanContext?: Omit<SpanContext, "traceState"> & { readonly traceState?: string };
};

/**
 * One failed check rejects the whole record. The version must match the number the encoder writes.
 * Severity ends at 24, the highest that OpenTelemetry defines.
 */
const isSaved = (saved: unknown): boolean =>
  isRecord(saved) &&
  saved.version === 1 &&
  isTime(saved.hrTime) &&
  isTime(saved.hrTimeObserved) &&
  typeof saved.body === "string" &&
  typeof saved.scope === "string" &&
  isRecord(saved.attributes) &&
  isRecord(saved.resource) &&
  isCount(saved.droppedAttributesCount) &&
  [
    saved.eventName,
    saved.severityText,
    saved.scopeVersion,
    saved.resourceSchemaUrl,
    saved.scopeSchemaUrl,
  ].every((text) => isMissingOr(text, "string")) &&
  (saved.severityNumber === undefined || isUpTo(saved.severityNumber, 24)) &&
  (saved.scopeAttributes === undefined || isRecord(saved.scopeAttributes)) &&
  (saved.spanContext === undefined || isSpan(saved.spanContext));

/** The other way round. Fails for any other text. */
export function decodeErrorOutboxRecord(payload: string): ReadableLogRecord {
  // Text that isn't JSON already throws here, with the parser's own error.
  const parsed: unknown = materialize(JSON.parse(payload));
  if (!isSaved(parsed)) throw new Error("outbox_invalid_record");
  // The check returns a plain boolean and narrows nothing, so the type has to be asserted.
  const saved = parsed as unknown as ErrorOutboxRecord;
  const { spanContext: span } = saved;
  // Keys that were left out when saving come back as undefined.
  return {
    hrTime: saved.hrTime,
    hrTimeObserved: saved.hrTimeObserved,
    body: saved.body,
    eventName: saved.eventName,
    severityText: saved.severityText,
    severityNumber: saved.severityNumber,
    attributes: saved.attributes,
    droppedAttributesCount: saved.droppedAttributesCount,
    resource: resourceFromAttributes(
      saved.resource as Parameters<typeof resourceFromAttributes>[0],
      {
        schemaUrl: saved.resourceSchemaUrl,
      },
    ),
    instrumentationScope: {
      name: saved.scope,
      version: saved.scopeVersion,
      schemaUrl: saved.scopeSchemaUrl,
      attributes: saved.scopeAttributes,
      droppedAttributesCount: saved.scopeDroppedAttributesCount,
    },
    spanContext: span && {
      ...span,
      traceState: span.traceState === undefined ? undefined : new TraceState(span.traceState),
    },
  };
}
