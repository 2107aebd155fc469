import {
  type Context,
  ROOT_CONTEXT,
  type TextMapGetter,
  type TextMapSetter,
} from "@opentelemetry/api";
import { W3CTraceContextPropagator } from "@opentelemetry/core";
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

/** The telemetry context that a carrier names; the root context for an empty one. */
export function contextFromCarrier(carrier?: TraceCarrier | null): Context {
  return tracePropagator.extract(ROOT_CONTEXT, sanitizeTraceCarrier(carrier), carrierGetter);
}
