/*
 * Builds an error client that logs through its own OpenTelemetry provider. Reports go from the
 * client to the provider, then to either a database-backed outbox or an in-memory batch processor,
 * and from there to one shared exporter. Most methods of the returned object just forward to the
 * inner client; flushing, disposing and shutting down also involve the exporter, the outbox or the
 * provider.
 */
import type { Attributes } from "@opentelemetry/api";
import { resourceFromAttributes } from "@opentelemetry/resources";
import {
  BatchLogRecordProcessor,
  type BatchLogRecordProcessorOptions,
  LoggerProvider,
} from "@opentelemetry/sdk-logs";
import { createClient } from "../errors/error-client";
import type { ErrorClient, ErrorClientOptions } from "../errors/types";
import { LateLogExporter } from "./late-log-exporter";
import { ErrorOutboxProcessor, type errorOutboxOptions } from "./outbox-processor";

export type BrowserErrorClientOptions = Omit<ErrorClientOptions, "loggerProvider" | "flush"> & {
  /** Where the collector takes logs. */
  readonly url: string;
  readonly headers?: Record<string, string>;
  readonly resource?: Attributes;
  /** Reports wait in the page's database … */
  readonly outbox?: Parameters<typeof errorOutboxOptions>[0];
  /** … or in its memory. */
  readonly batch?: Omit<BatchLogRecordProcessorOptions, "exporter">;
};

export type BrowserErrorClient = ErrorClient & {
  readonly provider: LoggerProvider;
  readonly outbox?: ErrorOutboxProcessor;
  /** Delivers what it can, then lets go of everything. One promise for all who ask. */
  shutdown(): Promise<void>;
};

/** An error client whose reports outlive a reload, if the page has a database. */
export function createBrowserErrorClient(options: BrowserErrorClientOptions): BrowserErrorClient {
  const { url, headers, resource = {}, outbox: outboxOptions, batch, ...clientOptions } = options;
  if (outboxOptions && batch) throw new TypeError("outbox_and_batch_are_mutually_exclusive");
  // With an outbox the exporter makes no second attempt of its own, because the outbox keeps the
  // failed rows and decides when they go again.
  const exporter = new LateLogExporter({ url, headers, triesAgain: !outboxOptions });
  const outbox =
    outboxOptions &&
    new ErrorOutboxProcessor(exporter, url, outboxOptions, (code) =>
      options.onDiagnostic?.({ code, stage: "capture" }),
    );
  const provider = new LoggerProvider({
    resource: resourceFromAttributes(resource),
    // A report is bounded already, and useless when cut.
    logRecordLimits: {
      attributeCountLimit: Number.POSITIVE_INFINITY,
      attributeValueLengthLimit: Number.POSITIVE_INFINITY,
    },
    processors: [outbox ?? new BatchLogRecordProcessor({ exporter, ...batch })],
  });
  let client: ErrorClient;
  try {
    client = createClient({
      ...clientOptions,
      loggerProvider: provider,
      flush() {
        // The exporter is hurried before the provider is flushed, since the flush waits for
        // exports that are made through it.
        exporter.hurry();
        return provider.forceFlush();
      },
    });
  } catch (error) {
    // The outbox has already set a timer and listeners, so a client that fails to build must not
    // leave them running. The caller gets the original error, not one from the shutdown.
    outbox?.stop();
    provider.shutdown().catch(() => {});
    throw error;
  }
  let end: Promise<void> | null = null;
  return {
    captureException: (error, capture) => client.captureException(error, capture),
    addBreadcrumb: (name, data, at) => client.addBreadcrumb(name, data, at),
    recordState: (name, at) => client.recordState(name, at),
    registerState: (name, source) => client.registerState(name, source),
    snapshot: (limits) => client.snapshot(limits),
    clearHistory: () => client.clearHistory(),
    stats: () => client.stats(),
    flush: () => client.flush(),
    onDispose: (cleanup) => client.onDispose(cleanup),
    provider,
    outbox,
    dispose() {
      // Unlike shutdown, this neither flushes nor closes the provider; rows already in the
      // database stay there.
      client.dispose();
      outbox?.stop();
    },
    shutdown() {
      client.dispose();
      end ??= provider.shutdown();
      return end;
    },
  };
}
