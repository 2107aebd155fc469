/*
 * Builds the OpenTelemetry providers of one program and connects them to the collector. Spans and
 * logs gather in batches, measurements are read at intervals, and each kind has an exporter with
 * its own address and encoder. The batches share their limits, and `delivery` observes how their
 * exports go. Flush and shutdown first hurry the exporters, then wait for all three providers.
 * Without an endpoint the same interface works, but nothing is exported.
 */
import type {
  Attributes,
  Context,
  Counter,
  Histogram,
  SpanContext,
  SpanOptions,
  SpanStatus,
  Tracer,
} from "@opentelemetry/api";
import type { Logger } from "@opentelemetry/api-logs";
import {
  ProtobufMetricsSerializer,
  ProtobufTraceSerializer,
} from "@opentelemetry/otlp-transformer";
import { resourceFromAttributes } from "@opentelemetry/resources";
import { BatchLogRecordProcessor, LoggerProvider } from "@opentelemetry/sdk-logs";
import { MeterProvider, PeriodicExportingMetricReader } from "@opentelemetry/sdk-metrics";
import { BatchSpanProcessor, type IdGenerator, TracerProvider } from "@opentelemetry/sdk-trace";
import { createDeliveryDiagnostics, type DeliverySnapshot } from "@/lib/telemetry/delivery";
import { CollectorExporter, type PostToCollector } from "./collector";
import { encodeLogs } from "./encode-logs";
import { gatherMs, mostAtOnce, mostWaiting, signalUrls } from "./signal-limits";

export type SignalOptions = {
  /** Where the collector is, without a "/" at the end; null: nothing leaves the program. */
  readonly endpoint: string | null;
  /** Of tracer and logger. */
  readonly scope: string;
  /**
   * Spans and logs carry this one; measurements carry `metricResource`, which may differ.
   */
  readonly resource: Attributes;
  readonly metricResource: Attributes;
  /** How long spans and logs wait for others to go with. */
  readonly gatherMs?: number;
};

/** What its operation needs of a span. */
export type OpenSpan = {
  spanContext(): SpanContext;
  setAttribute(name: string, value: string): unknown;
  setStatus(status: SpanStatus): unknown;
  end(): void;
};

/** Spans, logs and measurements of one program, on their way to the collector. */
export type Signals = {
  /**
   * Asks only for what an OpenSpan has, so the SDK's tracer fits, and so does a light one that
   * merely notes spans.
   */
  readonly tracer: { startSpan(name: string, options: SpanOptions, parent: Context): OpenSpan };
  readonly logger: Pick<Logger, "emit">;
  readonly durations: Pick<Histogram, "record">;
  readonly events: Pick<Counter, "add">;
  /** Counts what telemetry itself lost. */
  readonly lose: (count?: number) => void;
  readonly delivery: { snapshot(): DeliverySnapshot };
  flush(): Promise<void>;
  shutdown(): Promise<void>;
};

/**
 * A measurement may stay here this long unless a flush comes sooner.
 */
const measureEveryMs = 30_000;

/** Ends or sends all of them, whatever becomes of one. */
const forAll = async (work: readonly Promise<unknown>[]) => void (await Promise.allSettled(work));

/**
 * The tracer it returns is the SDK's full one, more than `Signals` asks for.
 */
export function createSignals(
  options: SignalOptions,
  {
    idGenerator,
    post,
  }: { readonly idGenerator?: IdGenerator; readonly post?: PostToCollector } = {},
): Omit<Signals, "tracer"> & { readonly tracer: Tracer } {
  const { endpoint, scope } = options;
  // Null leaves the providers without readers and processors: callers record as usual, and no
  // exporter is made.
  const urls = endpoint === null ? null : signalUrls(endpoint);
  const resource = resourceFromAttributes(options.resource);

  // Filled while the providers below are built, so that `sendAll` can reach each exporter.
  const exporters: { hurry(): void }[] = [];
  const exporterTo = <Records>(
    url: string,
    encode: (records: Records) => Uint8Array | undefined,
  ) => {
    const exporter = new CollectorExporter({ url, encode, post });
    exporters.push(exporter);
    return exporter;
  };

  // Comes before the other providers: the loss counter needs a meter, `delivery` needs `lose`, and
  // both batches need the provider of `delivery`.
  const meters = new MeterProvider({
    resource: resourceFromAttributes(options.metricResource),
    readers: urls
      ? [
          new PeriodicExportingMetricReader({
            exporter: exporterTo(urls.metrics, ProtobufMetricsSerializer.serializeRequest),
            exportIntervalMillis: measureEveryMs,
          }),
        ]
      : [],
  });
  const meter = meters.getMeter("ulmera.client");
  const losses = meter.createCounter("ulmera.client.telemetry.diagnostics");
  const lose = (count = 1) => losses.add(count);
  const delivery = createDeliveryDiagnostics(lose);
  // Shared by spans and logs. A given delay of 0 stays 0 and doesn't fall back to 5000 ms, which
  // suits records gathered elsewhere. A full queue of 2048 makes 32 requests of 64 spans, or 64
  // requests of 32 logs.
  const batch = {
    maxQueueSize: mostWaiting,
    scheduledDelayMillis: options.gatherMs ?? gatherMs,
    selfObsMeterProvider: delivery.provider,
  };
  const tracers = new TracerProvider({
    resource,
    idGenerator,
    spanProcessors: urls
      ? [
          new BatchSpanProcessor({
            ...batch,
            exporter: delivery.observeExporter(
              exporterTo(urls.traces, ProtobufTraceSerializer.serializeRequest),
              "traces",
            ),
            maxExportBatchSize: mostAtOnce.spans,
          }),
        ]
      : [],
  });
  const loggers = new LoggerProvider({
    resource,
    processors: urls
      ? [
          new BatchLogRecordProcessor({
            ...batch,
            exporter: delivery.observeExporter(exporterTo(urls.logs, encodeLogs), "logs"),
            maxExportBatchSize: mostAtOnce.logs,
          }),
        ]
      : [],
  });
  const providers = [loggers, tracers, meters];
  /** Whoever asks for it can't wait until a busy collector has time. */
  const sendAll = (send: (provider: (typeof providers)[number]) => Promise<void>) => {
    // Comes first, because the providers then wait for these same exporters.
    for (const exporter of exporters) exporter.hurry();
    // A provider that fails neither keeps the others from sending nor rejects the promise.
    return forAll(providers.map(send));
  };

  return {
    tracer: tracers.getTracer(scope),
    logger: loggers.getLogger(scope),
    durations: meter.createHistogram("ulmera.client.operation.duration", { unit: "ms" }),
    events: meter.createCounter("ulmera.client.events"),
    lose,
    delivery,
    // Can be repeated, while shutdown ends the providers for good.
    flush: () => sendAll((provider) => provider.forceFlush()),
    shutdown: () => sendAll((provider) => provider.shutdown()),
  };
}
