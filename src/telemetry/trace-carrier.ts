/** W3C trace context as plain headers: links operations over the wire, between tabs and to the host. */
export type TraceCarrier = { traceparent?: string; tracestate?: string };

const traceparentForm = /^00-(?!0{32})[\da-f]{32}-(?!0{16})[\da-f]{16}-[\da-f]{2}$/;

/** Only the valid members of whatever is given; other headers are never copied. */
export function sanitizeTraceCarrier(value: unknown): TraceCarrier {
  if (typeof value !== "object" || value === null) return {};
  const { traceparent, tracestate } = value as Record<string, unknown>;
  if (typeof traceparent !== "string" || !traceparentForm.test(traceparent)) return {};
  const isStateValid =
    typeof tracestate === "string" && tracestate.length <= 512 && !/[\r\n]/.test(tracestate);
  return isStateValid ? { traceparent, tracestate } : { traceparent };
}
