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

/** Ties a record to the operation in which it was made; without a valid one it stands alone. */
export function correlation(explicit?: Context): { context: Context; link?: TraceLink } {
  const candidates = [
    ["explicit", explicit],
    ["active", context.active()],
  ] as const;
  for (const [origin, candidate] of candidates) {
    const span = spanOf(candidate);
    // Valid ids may still be written in capitals.
    if (!span || !isSpanContextValid(span) || /[A-F]/.test(span.traceId + span.spanId)) continue;
    const { traceId, spanId, traceFlags } = span;
    return {
      context: trace.setSpanContext(ROOT_CONTEXT, { ...span }),
      link: { traceId, spanId, traceFlags, origin },
    };
  }
  return { context: ROOT_CONTEXT };
}
