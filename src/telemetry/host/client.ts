/*
 * Records what the desktop host does as spans, events, log lines, durations and error reports. An
 * operation opens a span, makes it the active context while its work runs, and closes everything
 * in one end step, which also hands a failure to the error client. Ordinary logs and traces leave
 * through the shared signals, while error reports have an exporter of their own, behind a disk
 * outbox where a folder is given. Once shutdown has begun to wait, events, logs and captures are
 * ignored.
 */
import { type Context, ROOT_CONTEXT, SpanKind, SpanStatusCode, trace } from "@opentelemetry/api";
import { AsyncLocalStorageContextManager } from "@opentelemetry/context-async-hooks";
import { resourceFromAttributes } from "@opentelemetry/resources";
import { BatchLogRecordProcessor, LoggerProvider } from "@opentelemetry/sdk-logs";
import { isRecord } from "@/lib/is-record";
import { pathHider } from "@/lib/telemetry/hide-paths";
import { diagnosticValue } from "@/lib/telemetry/sanitize";
import { ActiveOperations, stallError } from "../active-operations";
import { CollectorExporter } from "../collector";
import { encodeLogs } from "../encode-logs";
import { errorClientDefaults } from "../errors/defaults";
import { createClient } from "../errors/error-client";
import { id } from "../errors/measures";
import type { ErrorClient } from "../errors/types";
import { type LogLevelName, severities } from "../log-levels";
import type { Attributes } from "../operations";
import { signalUrls } from "../signal-limits";
import { createSignals } from "../signals";
import { carrierSetter, contextFromCarrier, tracePropagator } from "../trace-context";
import { createErrorOutbox } from "./error-outbox";
import type { DesktopOperation, DesktopTelemetry, DesktopTelemetryConfig } from "./types";

export type DesktopTelemetrySetup = {
  /** Where error reports wait on the disk; without it they wait in memory. */
  readonly outboxFolder?: string;
  /** Folders whose names tell who uses the computer. */
  readonly privateFolders?: readonly string[];
};

const isAbort = (error: unknown) => error instanceof Error && error.name === "AbortError";

/** Reads only its own data: the carrier comes from a page. */
function parentOf(carrier: unknown): Context | null {
  // A value that is no record gives null, and the operation then hangs under the context that is
  // active in the host.
  if (!isRecord(carrier)) return null;
  const member = (key: "traceparent" | "tracestate") => {
    // The descriptor is read instead of the property, so an inherited header is ignored and a
    // getter yields undefined without being called.
    const text: unknown = Object.getOwnPropertyDescriptor(carrier, key)?.value;
    // Each header is judged alone: a tracestate of 513 characters, or one with a line break, is
    // left out while a good traceparent stays.
    return typeof text === "string" && text.length <= 512 && !/[\r\n]/.test(text)
      ? { [key]: text }
      : {};
  };
  return contextFromCarrier({ ...member("traceparent"), ...member("tracestate") });
}

function endpointOf({ enabled, endpoint }: DesktopTelemetryConfig): string | null {
  return enabled && /^https?:\/\//.test(endpoint) ? endpoint.replace(/\/$/, "") : null;
}

/** Error reports go their own way: one at a time, and from the disk where there is a folder. */
function reportErrors(
  endpoint: string,
  resource: Attributes,
  lose: () => void,
  clean: (text: string) => string,
  folder?: string,
) {
  // With an outbox the kept record is the second try, because the outbox offers it again on its
  // timer. Only the way through memory needs the exporter itself to repeat.
  const exporter = new CollectorExporter({
    url: signalUrls(endpoint).logs,
    encode: encodeLogs,
    triesAgain: !folder,
  });
  const outbox = folder && createErrorOutbox(folder, endpoint, exporter, lose);
  // Used only without a folder: each request carries one record, and while 256 are waiting the
  // processor drops further ones.
  const batch = { maxExportBatchSize: 1, maxQueueSize: 256, scheduledDelayMillis: 1000 };
  const loggers = new LoggerProvider({
    resource: resourceFromAttributes(resource),
    processors: [outbox ? outbox.processor : new BatchLogRecordProcessor({ exporter, ...batch })],
  });
  const client = createClient({
    ...errorClientDefaults(clean),
    loggerProvider: loggers,
    onDiagnostic: lose,
    flush: () => loggers.forceFlush(),
  });
  return {
    client,
    snapshot: () => (outbox ? outbox.snapshot() : undefined),
    shutdown: () => loggers.shutdown(),
  };
}

/** The telemetry of the desktop host. One for the whole program, made before anything else. */
class HostTelemetry implements DesktopTelemetry {
  /**
   * The class asks this manager directly for the active context, so events, logs and captures find
   * the operation that the calling code runs in, across awaits too.
   */
  readonly #contexts = new AsyncLocalStorageContextManager().enable();
  readonly #operations = new ActiveOperations();
  /**
   * Error objects that have been reported. Held weakly, so that remembering an error does not keep
   * it in memory.
   */
  readonly #captured = new WeakSet<object>();
  readonly #clean: (text: string) => string;
  readonly #signals: ReturnType<typeof createSignals>;
  readonly #errors: ReturnType<typeof reportErrors> | null;
  readonly #stopWatching: () => void;
  /**
   * Set once, by shutdown. From then on it is the switch that makes #event, #capture, log and
   * state return early.
   */
  #shutdown: Promise<void> | null = null;

  constructor(config: DesktopTelemetryConfig, setup: DesktopTelemetrySetup) {
    const endpoint = endpointOf(config);
    const { electron } = process.versions;
    const resource = {
      "service.name": "ulmera-desktop-main",
      "service.version": config.version,
      "service.instance.id": id(),
      "vcs.ref.head.revision": config.commit,
      "deployment.environment.name": config.environment,
      "process.runtime.name": electron ? "electron" : process.release.name,
      "process.runtime.version": electron ?? process.versions.node,
      "os.type": process.platform,
    };
    this.#clean = pathHider(setup.privateFolders ?? []);
    this.#signals = createSignals({
      endpoint,
      scope: "ulmera.desktop",
      resource,
      metricResource: { "service.name": resource["service.name"] },
    });
    const { lose, delivery } = this.#signals;
    this.#errors =
      endpoint === null
        ? null
        : reportErrors(endpoint, resource, () => lose(), this.#clean, setup.outboxFolder);
    // state() works through #client and #clean, so #errors and #clean must be set by now;
    // registered any earlier, the reader would silently be forgotten.
    this.state("desktop.runtime", () => ({
      uptimeSeconds: process.uptime(),
      memory: process.memoryUsage(),
      active: this.#operations.describe().map(({ startedAt: _, ...operation }) => operation),
    }));
    this.state("telemetry.delivery", () => ({
      ...delivery.snapshot(),
      errors: this.#errors?.snapshot(),
    }));
    // A stall is only reported, under the operation's own context and a group such as
    // "stalled.backup". The operation goes on and may still end as "ok".
    this.#stopWatching = this.#operations.watch(({ name, context }) =>
      this.#capture(stallError(), `stalled.${name}`, context),
    );
  }

  get #client(): ErrorClient | undefined {
    // Undefined when there is no usable endpoint; the optional calls on it then do nothing.
    return this.#errors?.client;
  }

  start(name: string, attributes: Attributes = {}, parent?: Context): DesktopOperation {
    const { tracer, durations } = this.#signals;
    const options = { kind: SpanKind.INTERNAL, attributes };
    const span = tracer.startSpan(name, options, parent ?? this.#contexts.active());
    // Built on the root context, so it carries the new span and nothing else from the parent. The
    // same object is the key by which #operations is told of progress and removal.
    const context = trace.setSpan(ROOT_CONTEXT, span);
    const carrier = {};
    tracePropagator.inject(context, carrier, carrierSetter);
    const startedAt = performance.now();
    let isOver = false;
    // Cancellation wins over an error: end(new Error("x"), true) records "cancelled" and captures
    // nothing. Null and undefined count as no error and give "ok".
    const end = (error?: unknown, isCancelled = false) => {
      // The work itself, run() and an interrupt can all end the same operation; without this check
      // its duration and its completed event would be recorded twice.
      if (isOver) return;
      isOver = true;
      this.#operations.remove(context);
      const isFailed = error !== undefined && error !== null && !isCancelled;
      const outcome = isCancelled ? "cancelled" : isFailed ? "error" : "ok";
      const durationMs = performance.now() - startedAt;
      durations.record(durationMs, { kind: "desktop", outcome });
      span.setAttribute("operation.outcome", outcome);
      if (isFailed) {
        span.setStatus({ code: SpanStatusCode.ERROR });
        // Comes before span.end() and passes the operation's context, so the report joins this
        // span and #capture opens none of its own.
        this.#capture(error, name, context);
      }
      this.#event(`${name}.completed`, { outcome, durationMs }, context);
      span.end();
    };
    this.#event(`${name}.started`, attributes, context);
    // An interrupt ends the operation as cancelled and without an error, so it leaves a completed
    // event but no error report.
    this.#operations.add({ name, context, interrupt: () => end(undefined, true) });
    return {
      carrier,
      run: (work) => this.#contexts.with(context, work),
      progress: (progress = {}) => {
        this.#operations.progress(context);
        this.#event(`${name}.progress`, progress, context);
      },
      end,
    };
  }

  async run<T>(name: string, work: () => T | Promise<T>, carrier?: unknown): Promise<T> {
    const operation = this.start(name, {}, parentOf(carrier) ?? undefined);
    try {
      const result = await operation.run(work);
      operation.end();
      return result;
    } catch (error) {
      // A thrown undefined would look like success to end(), so an error takes its place there;
      // the caller still gets the original value. An AbortError counts as cancelled.
      operation.end(error ?? new Error("failed without an error"), isAbort(error));
      throw error;
    }
  }

  event(name: string, attributes: Attributes = {}): void {
    this.#event(name, attributes, this.#contexts.active());
  }

  state(name: string, read: () => unknown): () => void {
    // Callers get a function to call in every case; after shutdown, or without a client, it does
    // nothing.
    if (this.#shutdown) return () => {};
    // Cleaning happens inside the reader, because the value does not exist before it is read.
    const told = { read: () => diagnosticValue(read(), undefined, this.#clean) };
    return this.#client?.registerState(name, told) ?? (() => {});
  }

  capture(error: unknown, group = "desktop"): void {
    this.#capture(error, group, this.#contexts.active());
  }

  log(namespace: string, level: LogLevelName, message: string, data?: unknown): void {
    if (this.#shutdown) return;
    const context = this.#contexts.active();
    const text = this.#clean(message);
    const safe = diagnosticValue(data, undefined, this.#clean);
    // The same cleaned text and data go two ways: to the error client as a breadcrumb, and to the
    // ordinary log below.
    this.#client?.addBreadcrumb(
      `log.${namespace}`,
      { level, message: text, data: safe },
      { context },
    );
    this.#signals.logger.emit({
      body: text,
      context,
      severityNumber: severities[level],
      severityText: level.toUpperCase(),
      attributes: { "log.namespace": namespace, "app.data": JSON.stringify(safe) },
    });
  }

  async flush(): Promise<void> {
    // A failure on one side does not reject the promise, and the other side is still waited for.
    await Promise.allSettled([this.#client?.flush(), this.#signals.flush()]);
  }

  shutdown(): Promise<void> {
    // The right side runs up to its first await before the field is assigned. #end() needs that
    // gap: operations it interrupts still get through #event, which would refuse them once the
    // field is set.
    this.#shutdown ??= this.#end();
    return this.#shutdown;
  }

  async #end(): Promise<void> {
    this.#stopWatching();
    // Their last events still leave: nothing counts as shut down before the first wait.
    this.#operations.interruptAll();
    this.#client?.dispose();
    await Promise.allSettled([this.#errors?.shutdown(), this.#signals.shutdown()]);
    this.#contexts.disable();
  }

  #event(name: string, attributes: Attributes, context: Context): void {
    if (this.#shutdown) return;
    const safe = diagnosticValue(attributes, undefined, this.#clean);
    this.#client?.addBreadcrumb(name, safe, { context });
    this.#signals.events.add(1, { kind: "desktop" });
    this.#signals.logger.emit({
      body: this.#clean(name),
      context,
      severityNumber: severities.debug,
      severityText: "DEBUG",
      attributes: { "event.name": name, "app.data": JSON.stringify(safe) },
    });
  }

  #capture(error: unknown, group: string, context: Context): void {
    const isObject = typeof error === "object" && error !== null;
    // An error that passes through nested operations arrives at each level as the same object: the
    // innermost reports it and the others stop here. Strings and other primitives cannot be
    // remembered, so they are reported each time.
    if (this.#shutdown || !this.#client || (isObject && this.#captured.has(error))) return;
    // Outside an operation a short span is made for the report alone, so that it still belongs to
    // a trace.
    const span = trace.getSpan(context)
      ? null
      : this.#signals.tracer.startSpan(
          "error.capture",
          { kind: SpanKind.INTERNAL, attributes: { "error.group": group } },
          context,
        );
    const { status } = this.#client.captureException(error, {
      context: span ? trace.setSpan(context, span) : context,
      handled: true,
      groupKey: group,
    });
    // Only an emitted error is remembered; with any other status an outer operation may offer it
    // again.
    if (status === "emitted" && isObject) this.#captured.add(error);
    span?.setStatus({ code: SpanStatusCode.ERROR });
    span?.end();
  }
}

export const createDesktopTelemetry = (
  config: DesktopTelemetryConfig,
  setup: DesktopTelemetrySetup = {},
): DesktopTelemetry => new HostTelemetry(config, setup);
