import {
  type Context,
  context,
  isSpanContextValid,
  ROOT_CONTEXT,
  type SpanContext,
  trace,
} from "@opentelemetry/api";
import type { TraceLink } from "./records";

/** Whatever callers pass as a context: telemetry never breaks them. */
function spanOf(candidate: Context | undefined): SpanContext | undefined {
  try {
    return candidate && trace.getSpanContext(candidate);
  } catch {
    return undefined;
  }
}

/** The operation in which a record is made; nothing when there is no valid one. */
export function traceLink(explicit?: Context): TraceLink | undefined {
  return find(explicit)?.link;
}

/** The same, with the context that ties a log record to it and to nothing else. */
export function correlation(explicit?: Context): { context: Context; link?: TraceLink } {
  const found = find(explicit);
  if (!found) return { context: ROOT_CONTEXT };
  return { context: trace.setSpanContext(ROOT_CONTEXT, { ...found.span }), link: found.link };
}

type Found = { span: SpanContext; link: TraceLink };

function linkIn(candidate: Context | undefined, origin: TraceLink["origin"]): Found | undefined {
  const span = spanOf(candidate);
  if (!span || !isSpanContextValid(span)) return undefined;
  const { traceId, spanId, traceFlags } = span;
  // Valid ids may still be written in capitals.
  if (traceId !== traceId.toLowerCase() || spanId !== spanId.toLowerCase()) return undefined;
  return { span, link: { traceId, spanId, traceFlags, origin } };
}

const find = (explicit?: Context): Found | undefined =>
  linkIn(explicit, "explicit") ?? linkIn(context.active(), "active");
