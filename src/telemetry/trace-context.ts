import {
  type Context,
  ROOT_CONTEXT,
  type TextMapGetter,
  type TextMapSetter,
} from "@opentelemetry/api";
import { W3CTraceContextPropagator } from "@opentelemetry/core";
import { remembering } from "@/lib/telemetry/remembering";
import { sanitizeTraceCarrier, type TraceCarrier } from "./trace-carrier";

export const tracePropagator = new W3CTraceContextPropagator();

export const carrierGetter: TextMapGetter<TraceCarrier> = {
  keys: (carrier) => Object.keys(carrier),
  get: (carrier, key) => carrier[key as keyof TraceCarrier],
};

export const carrierSetter: TextMapSetter<TraceCarrier> = {
  set: (carrier, key, value) => {
    carrier[key as keyof TraceCarrier] = value;
  },
};

const extract = (carrier: TraceCarrier): Context =>
  tracePropagator.extract(ROOT_CONTEXT, sanitizeTraceCarrier(carrier), carrierGetter);

/** An operation is named again by each record that belongs to it. */
const namedContext = remembering((traceparent) => extract({ traceparent }));

/** The telemetry context that a carrier names; the root context for an empty one. */
export function contextFromCarrier(carrier?: TraceCarrier | null): Context {
  if (typeof carrier?.traceparent !== "string") return ROOT_CONTEXT;
  return carrier.tracestate === undefined ? namedContext(carrier.traceparent) : extract(carrier);
}
