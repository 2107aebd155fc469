/*
 * Turns errors into OpenTelemetry log records whose body is a JSON envelope with the exception,
 * the recent history and the state of registered sources. A capture passes the closed, busy and
 * rate checks; then the error is read, cleaned and shown to the filter, and only after that are
 * the sources read and the record emitted. Breadcrumbs and recorded states go to the history ring,
 * where later captures and snapshots find them. The busy flags and the current list of diagnostics
 * are shared by these paths, so they are reset in `finally`. Failures during a capture become a
 * result and a diagnostic code, not a throw.
 */
import type { HrTime } from "@opentelemetry/api";
import type { LogAttributes, Logger } from "@opentelemetry/api-logs";
import { isRecord } from "@/lib/is-record";
import { severities } from "../log-levels";
import { budgetSnapshot } from "./budget-snapshot";
import { exceptionReader, type ReadException } from "./exception-reader";
import { HistoryRing } from "./history-ring";
import { materialize } from "./materialize";
import { id, moment, mono, nano } from "./measures";
import type {
  AppDebugException,
  AppDebugSnapshot,
  CapturedValue,
  DiagnosticRecord,
  DiagnosticStage,
  ExceptionData,
  ExceptionLocation,
  ExceptionNode,
  HistoryItem,
  Json,
  JsonObject,
  Mechanism,
} from "./records";
import { StateSources } from "./state-sources";
import { tokenBucket } from "./token-bucket";
import { correlation, traceLink } from "./trace-link";
import type {
  BreadcrumbOptions,
  CaptureOptions,
  CaptureResult,
  ContextOptions,
  ErrorClient,
  ErrorClientOptions,
  ErrorClientStats,
  HistoryResult,
  SnapshotOptions,
  SnapshotResult,
  StateSource,
  ValueArea,
} from "./types";
import { watchUnhandled } from "./unhandled";

const maxDiagnostics = 64;

/** Names that only records themselves may use. */
const isReserved = (name: string) =>
  /^(?:app\.debug\.|exception\.|_|severity_|scope\.|service\.|deployment\.)/.test(name) ||
  ["trace_id", "span_id", "event_name"].includes(name);

/**
 * Seconds and nanoseconds: 1500 ms becomes [1, 500_000_000].
 */
const hrTime = (milliseconds: number): HrTime => [
  Math.floor(milliseconds / 1000),
  (milliseconds % 1000) * 1_000_000,
];

/**
 * Drops undefined members, so an exception without a message has no `exception.message` attribute
 * at all. Null, false and 0 stay.
 */
const given = (attributes: Record<string, Json | undefined>): LogAttributes =>
  Object.fromEntries(
    Object.entries(attributes).filter(([, value]) => value !== undefined),
  ) as LogAttributes;

/*
 * While one thing runs, callbacks may call back into the client. Errors and snapshots are refused
 * then, or an error while an error is read would never end; breadcrumbs only while a callback decides
 * what may enter records.
 */
class Client implements ErrorClient {
  readonly #options: ErrorClientOptions;
  readonly #logger: Logger;
  readonly #read: ReadException;
  readonly #mayCapture: () => boolean;
  readonly #history: HistoryRing;
  /**
   * The sources come back through these callbacks, so their names and values are cleaned by the
   * same sanitizer, and their failures land in the same record, as everything else here.
   */
  readonly #sources = new StateSources({
    label: (name) => this.#label(name),
    captured: (value, serialize, area, name) => this.#captured(value, serialize, area, name),
    diagnostic: (code, stage) => this.#diagnostic(code, stage),
  });

  #isClosed = false;
  /**
   * Set by captures and snapshots alike, so neither can start inside the other. Adding to the
   * history doesn't look at it.
   */
  #isCapturing = false;
  #isDiagnosing = false;
  #isPolicyRunning = false;
  readonly #cleanups = new Set<() => void>();
  #stopWatching: (() => void) | null = null;

  readonly #counts = {
    snapshots: 0,
    attempted: 0,
    emitted: 0,
    filtered: 0,
    rateLimited: 0,
    failed: 0,
    reentrant: 0,
    lastCaptureMs: 0,
    maxCaptureMs: 0,
  };
  /**
   * Counts how often each code came up outside snapshots, including repeats that a record's own
   * list leaves out.
   */
  readonly #codes = new Map<string, number>();
  /** What failed in the record that is being made. */
  #ofCapture: DiagnosticRecord[] | null = null;
  /**
   * While this is set, it takes diagnostics in place of `#ofCapture`, and nothing is counted or
   * passed to `onDiagnostic`.
   */
  #ofSnapshot: DiagnosticRecord[] | null = null;

  constructor(options: ErrorClientOptions) {
    // These three throw on bad limits. They come before the watch for unhandled errors, so a
    // constructor that fails leaves no watcher behind.
    this.#read = exceptionReader(options.exceptionLimits);
    this.#mayCapture = tokenBucket(options.rateLimit);
    this.#history = new HistoryRing(options.history);
    this.#options = options;
    this.#logger = options.loggerProvider.getLogger("app-debug.browser", "1.0.3");
    if (!options.captureUnhandled) return;
    this.#stopWatching = watchUnhandled((error, mechanism, location) => {
      this.#capture(error, {}, mechanism, location);
    });
    // Without a watcher the client still works for errors that are captured by hand; only the
    // diagnostic tells of it.
    if (!this.#stopWatching) this.#diagnostic("auto_handlers_already_owned");
  }

  captureException(error: unknown, options: CaptureOptions = {}): CaptureResult {
    return this.#capture(error, options, "manual");
  }

  addBreadcrumb(name: string, data?: unknown, options: BreadcrumbOptions = {}): HistoryResult {
    return this.#add("breadcrumb", name, data, options);
  }

  recordState(name: string, options: ContextOptions = {}): HistoryResult {
    return this.#add("state", name, undefined, options);
  }

  registerState<State>(name: string, source: StateSource<State>): () => void {
    if (this.#isClosed) throw new TypeError("invalid_or_duplicate_registration");
    return this.#sources.register(name, source);
  }

  snapshot(options: SnapshotOptions = {}): SnapshotResult {
    if (this.#isClosed) return { status: "unavailable", reason: "closed" };
    // `recordState` reads a source without setting a busy flag, so `isReading` is what refuses a
    // snapshot asked for by that reader.
    if (this.#isBusy() || this.#sources.isReading) {
      return { status: "unavailable", reason: "reentrant" };
    }
    this.#isCapturing = true;
    const diagnostics: DiagnosticRecord[] = [];
    // The same array goes into the snapshot below, so what fails while the sources are read ends
    // up in it. It has to be set before the reading starts.
    this.#ofSnapshot = diagnostics;
    try {
      const monotonicMs = mono();
      // Pruning comes first, or entries past their age would still be handed out when nothing was
      // added lately.
      this.#history.prune(monotonicMs);
      const { items, ...history } = this.#history.retained(options.includeHistory);
      const snapshot: AppDebugSnapshot = {
        schema: "app-debug",
        schemaVersion: 1,
        kind: "snapshot",
        snapshotId: id(),
        timestampUnixNano: nano(),
        monotonicMs,
        runtime: this.#history.runtime,
        trace: traceLink(options.context),
        state: { sources: this.#sources.readAll(options.includeRegisteredState) },
        history: { ...history, truncatedCount: 0, items },
        diagnostics,
      };
      // Works on a copy and adds its own diagnostics there, not through `#diagnostic`.
      const value = budgetSnapshot(snapshot, options);
      this.#counts.snapshots++;
      return { status: "ok", value };
    } finally {
      this.#ofSnapshot = null;
      this.#isCapturing = false;
    }
  }

  clearHistory(): void {
    this.#history.clear();
  }

  stats(): ErrorClientStats {
    return {
      ...this.#counts,
      ...this.#history.stats,
      diagnostics: Object.fromEntries(this.#codes),
    };
  }

  async flush(): Promise<void> {
    await this.#options.flush?.();
  }

  onDispose(cleanup: () => void): () => void {
    // Nobody would run it later, so it runs now. Unlike in `dispose`, what it throws reaches the
    // caller.
    if (this.#isClosed) {
      cleanup();
      return () => {};
    }
    // A set, so the same function added twice runs once, and taking it back once removes it.
    this.#cleanups.add(cleanup);
    return () => void this.#cleanups.delete(cleanup);
  }

  dispose(): void {
    if (this.#isClosed) return;
    // Set before the cleanups run: one that calls `dispose` again returns at once, and one that
    // captures an error is refused as closed.
    this.#isClosed = true;
    this.#stopWatching?.();
    for (const cleanup of this.#cleanups) {
      // Each cleanup has its own `try`, so one that throws doesn't keep the later ones, or the
      // clearing below, from running.
      try {
        cleanup();
      } catch {
        this.#diagnostic("cleanup_failed");
      }
    }
    this.#cleanups.clear();
    this.#sources.clear();
    this.clearHistory();
  }

  #isBusy(): boolean {
    return this.#isCapturing || this.#isDiagnosing || this.#isPolicyRunning;
  }

  /** Inside a snapshot it is told there and nowhere else. */
  #diagnostic(code: string, stage: DiagnosticStage = "capture"): DiagnosticRecord {
    const record = { code, stage };
    const list = this.#ofSnapshot ?? this.#ofCapture;
    // A code is listed once per record, with the stage where it first came up. Ten sources that
    // fail alike take one place, though outside snapshots all ten are counted below.
    if (list && list.length < maxDiagnostics && !list.some((known) => known.code === code)) {
      list.push(record);
    }
    if (this.#ofSnapshot) return record;
    this.#codes.set(code, (this.#codes.get(code) ?? 0) + 1);
    // A failure caused by the listener itself has been counted by now but isn't passed on, or the
    // listener could call itself without end.
    if (this.#isDiagnosing) return record;
    this.#isDiagnosing = true;
    try {
      this.#options.onDiagnostic?.(record);
    } catch {
      // Who listens for failures must not make new ones.
    } finally {
      this.#isDiagnosing = false;
    }
    return record;
  }

  /** Runs a callback that decides what may be told; it can't use the client meanwhile. */
  #withPolicy<T>(policy: () => T): T {
    this.#isPolicyRunning = true;
    try {
      return policy();
    } finally {
      this.#isPolicyRunning = false;
    }
  }

  #clean(value: unknown, area: ValueArea, name?: string): Json {
    // The sanitizer gets the materialized value, not the caller's own. What it returns is
    // materialized again, since a callback may hand back something that isn't JSON.
    const copy = materialize(value);
    const { sanitize } = this.#options;
    if (!sanitize) return copy;
    return this.#withPolicy(() => materialize(sanitize(copy, name ? { area, name } : { area })));
  }

  #cleanText(text: string, area: ValueArea, name?: string): string {
    const cleaned = this.#clean(text, area, name);
    // A sanitizer refuses a text by returning anything but a string, such as null. The throw
    // leaves it to the caller what to put in its place.
    if (typeof cleaned !== "string") throw new TypeError("not_text");
    return cleaned;
  }

  #label(name: string): string {
    try {
      const label = this.#cleanText(name, "label");
      if (label) return label;
    } catch {
      // Told below, as an empty one is.
    }
    // Reached by a throw and by an empty result alike, so a label is never empty. The original
    // name isn't repeated in the diagnostic.
    this.#diagnostic("sanitize_failed");
    return "[REDACTED]";
  }

  #captured(
    value: unknown,
    serialize: ((value: unknown) => unknown) | undefined,
    area: ValueArea = "inline",
    name?: string,
  ): CapturedValue {
    // Without a serializer the value goes on as it is. The two steps fail apart, so the record
    // tells whether the serializer or the cleaning was at fault.
    let plain = value;
    try {
      if (serialize) plain = serialize(value);
    } catch {
      return { status: "error", error: this.#diagnostic("serializer_failed", "serialize") };
    }
    try {
      return { status: "ok", value: this.#clean(plain, area, name) };
    } catch {
      // With a sanitizer the two causes can't be told apart, so the code names both.
      const code = this.#options.sanitize ? "sanitize_or_json_failed" : "invalid_json";
      return { status: "error", error: this.#diagnostic(code, "validate") };
    }
  }

  #add(
    kind: HistoryItem["kind"],
    name: string,
    data: unknown,
    { context, at = moment() }: BreadcrumbOptions,
  ): HistoryResult {
    // `#isCapturing` is left out on purpose of the rule above the class: a source's reader may
    // leave breadcrumbs while an error is being captured.
    const isRefused = this.#isClosed || this.#isDiagnosing || this.#isPolicyRunning;
    if (isRefused || !this.#history.isKept || !name) {
      this.#diagnostic("history_unavailable");
      return { status: "not_recorded", reason: "closed_disabled_or_invalid" };
    }
    const source = kind === "state" ? this.#sources.find(name) : undefined;
    if (kind === "state" && !source) {
      this.#diagnostic("source_unavailable");
      return { status: "not_recorded", reason: "source_unavailable" };
    }
    const itemId = id();
    // Taken before the source is read. A breadcrumb left by its reader therefore gets a higher
    // sequence, yet enters the ring before this item.
    const sequence = this.#history.nextSequence();
    const timestampUnixNano = nano(at.unixMs);
    const { monotonicMs } = at;
    const trace = traceLink(context);
    // Written out twice: each live message makes several, and putting them together costs as much again.
    this.#history.add(
      source
        ? {
            id: itemId,
            sequence,
            timestampUnixNano,
            monotonicMs,
            trace,
            kind: "state",
            snapshot: this.#sources.read(name, source),
          }
        : {
            id: itemId,
            sequence,
            timestampUnixNano,
            monotonicMs,
            trace,
            kind: "breadcrumb",
            name: this.#label(name),
            data:
              data === undefined ? undefined : this.#captured(data, undefined, "breadcrumb", name),
          },
    );
    return { status: "recorded", id: itemId };
  }

  /** Without its texts when one of them may not be told. */
  #cleanException(exception: ExceptionData): ExceptionData {
    if (!this.#options.sanitize) return exception;
    const cleanNode = <Node extends ExceptionNode>(node: Node): Node => {
      // Only texts that exist are cleaned and written back, so absent members stay absent. Causes
      // and nested errors go the same way, and one refused text anywhere throws out of the whole
      // tree.
      const texts: Record<string, string> = {};
      for (const member of ["type", "message", "stacktrace"] as const) {
        const text = node[member];
        if (text !== undefined) texts[member] = this.#cleanText(text, "exception", member);
      }
      return {
        ...node,
        ...texts,
        ...(node.cause && { cause: cleanNode(node.cause) }),
        ...(node.errors && { errors: node.errors.map(cleanNode) }),
      };
    };
    const { location, mechanism, handled } = exception;
    try {
      const cleaned = cleanNode(exception);
      if (!location?.url) return cleaned;
      const url = this.#cleanText(location.url, "exception", "url");
      return { ...cleaned, location: { ...location, url } };
    } catch {
      this.#diagnostic("sanitize_failed");
      // Built anew from members that hold no text of the error. Spreading `exception` here would
      // bring back the words that were just refused, as well as the location's address.
      return {
        mechanism,
        ...(handled !== undefined && { handled }),
        incomplete: "unreadable",
      };
    }
  }

  #isLetThrough(exception: ExceptionData): boolean {
    const { filter } = this.#options;
    if (!filter) return true;
    try {
      // The filter gets a copy, so whatever it changes there doesn't get into the record.
      const copy = materialize(exception) as ExceptionData;
      // Only a real true lets the error through. A truthy value, such as the promise of an async
      // filter, refuses it, as a throw does.
      return this.#withPolicy(() => filter(copy)) === true;
    } catch {
      this.#diagnostic("filter_failed");
      return false;
    }
  }

  /** An object of the caller's, cleaned; nothing, and a diagnostic, when it is something else. */
  #cleanObject(value: unknown, area: "extensions" | "attributes"): JsonObject | undefined {
    // Leaving the option out is no failure and makes no diagnostic; null is one, unless the
    // sanitizer turns it into an object.
    if (value === undefined) return undefined;
    try {
      const cleaned = this.#clean(value, area);
      if (isRecord(cleaned)) return cleaned as JsonObject;
    } catch {
      // Told below.
    }
    this.#diagnostic(`${area}_omitted`);
    return undefined;
  }

  #capture(
    error: unknown,
    options: CaptureOptions,
    mechanism: Mechanism,
    location?: ExceptionLocation,
  ): CaptureResult {
    const counts = this.#counts;
    const refuse = (
      reason: "closed" | "reentrant" | "filtered" | "emit_failed" | "encode_failed",
    ) => ({ status: "not_emitted", reason }) as const;
    // Each attempt ends in exactly one of emitted, filtered, failed or reentrant. `rateLimited` is
    // a part of `filtered`: a refusal by the rate limit raises both.
    counts.attempted++;
    if (this.#isClosed) {
      counts.failed++;
      return refuse("closed");
    }
    if (this.#isBusy()) {
      counts.reentrant++;
      return refuse("reentrant");
    }
    // Set only after the two refusals above, which return outside the `try`. Were a reentrant call
    // to get into it, its `finally` would clear the flags of the capture still running.
    this.#isCapturing = true;
    this.#ofCapture = [];
    const startedAt = mono();
    try {
      if (!this.#mayCapture()) {
        counts.filtered++;
        counts.rateLimited++;
        this.#diagnostic("rate_limited");
        return refuse("filtered");
      }
      const record = this.#encode(error, options, mechanism, location);
      if (!record) {
        counts.filtered++;
        return refuse("filtered");
      }
      // A `try` of its own, or a logger that throws would be reported as `encode_failed` by the
      // outer one.
      try {
        this.#logger.emit(record.log);
      } catch {
        counts.failed++;
        this.#diagnostic("emit_failed");
        return refuse("emit_failed");
      }
      counts.emitted++;
      return { status: "emitted", eventId: record.eventId };
    } catch {
      counts.failed++;
      this.#diagnostic("encode_failed");
      return refuse("encode_failed");
    } finally {
      // Runs for rate-limited and filtered errors too, so the last duration may be that of an
      // error that made no record.
      counts.lastCaptureMs = mono() - startedAt;
      counts.maxCaptureMs = Math.max(counts.maxCaptureMs, counts.lastCaptureMs);
      this.#ofCapture = null;
      this.#isCapturing = false;
    }
  }

  /** The whole record; null when the filter doesn't want it. */
  #encode(
    error: unknown,
    options: CaptureOptions,
    mechanism: Mechanism,
    location: ExceptionLocation | undefined,
  ) {
    const { groupKey, severityNumber } = options;
    const now = Date.now();
    const monotonicMs = mono();
    // Taken before the filter decides, so a filtered error leaves a gap in the numbers. A
    // rate-limited one doesn't get this far and leaves none.
    const sequence = this.#history.nextSequence();
    const { context, link } = correlation(options.context);
    this.#history.prune(monotonicMs);
    // Taken before any source is read, so breadcrumbs left by the readers wait for the next
    // record.
    const history = this.#history.retained(options.includeHistory);
    // What the watcher catches counts as unhandled; only a manual capture can say otherwise, or
    // leave it open.
    const handled = mechanism === "manual" ? options.handled : false;
    const exception = this.#cleanException({
      ...this.#read(error, mechanism, handled),
      ...(location && { location }),
    });
    // The filter judges the cleaned exception, which may lack its message. Refusing here saves
    // cleaning the extensions and running the sources' readers.
    if (!this.#isLetThrough(exception)) return null;

    const extensions = this.#cleanObject(options.extensions, "extensions");
    const envelope: AppDebugException = {
      schema: "app-debug",
      schemaVersion: 1,
      kind: "exception",
      eventId: id(),
      timestampUnixNano: nano(now),
      monotonicMs,
      runtime: { id: this.#history.runtime.id, sequence },
      exception,
      trace: link,
      state: {
        sources: this.#sources.readAll(options.includeRegisteredState),
        ...("state" in options && {
          inline: this.#captured(options.state, options.serializeState),
        }),
      },
      history,
      groupKey: groupKey === undefined ? undefined : this.#label(groupKey),
      extensions,
      // Those of the attributes come into it too, before it is written out.
      diagnostics: this.#ofCapture ?? [],
    };
    // Whole numbers from 0 to 24 pass, so 25 or 1.5 throws, and `#capture` answers
    // `encode_failed`. The group key is tested as it was given, because `#label` has already
    // turned an empty one into "[REDACTED]" in the envelope.
    const isSeverity = severityNumber === undefined || Number.isInteger(severityNumber);
    const severity = severityNumber ?? severities.error;
    if (groupKey === "" || !isSeverity || severity < 0 || severity > 24) {
      throw new TypeError("invalid_capture_options");
    }
    // The record's own attributes are spread last and win over the caller's should a name be in
    // both.
    const attributes = { ...this.#callerAttributes(options), ...ownAttributes(envelope) };
    const timestamp = hrTime(now);
    return {
      eventId: envelope.eventId,
      log: {
        eventName: "exception",
        timestamp,
        observedTimestamp: timestamp,
        context,
        severityNumber: severity,
        severityText: options.severityText ?? (severityNumber === undefined ? "ERROR" : undefined),
        body: JSON.stringify(envelope),
        attributes,
      },
    };
  }

  #callerAttributes({ attributes }: CaptureOptions): LogAttributes {
    const cleaned = this.#cleanObject(attributes, "attributes") ?? {};
    // Names are tested after cleaning, so one that the sanitizer brought in is caught too. With
    // `app.tab.id`, `service.name` and `_x`, only the first is left, and a single diagnostic tells
    // of the other two.
    const allowed = Object.entries(cleaned).filter(([name]) => !isReserved(name));
    if (allowed.length < Object.keys(cleaned).length) this.#diagnostic("reserved_attribute");
    return Object.fromEntries(allowed) as LogAttributes;
  }
}

/** What the collector finds a record by. */
const ownAttributes = ({ eventId, runtime, exception, groupKey }: AppDebugException) =>
  given({
    "app.debug.schema.version": 1,
    "app.debug.kind": "exception",
    "app.debug.event.id": eventId,
    "app.debug.runtime.id": runtime.id,
    "app.debug.event.sequence": runtime.sequence,
    "app.debug.exception.mechanism": exception.mechanism,
    "exception.type": exception.type,
    "exception.message": exception.message,
    "exception.stacktrace": exception.stacktrace,
    "app.debug.exception.handled": exception.handled,
    "app.debug.group.key": groupKey,
  });

export const createClient = (options: ErrorClientOptions): ErrorClient => new Client(options);
