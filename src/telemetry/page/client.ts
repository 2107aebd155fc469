/*
 * Gathers what the app and the browser tell of and passes it on two ways: spans, logs and counts
 * go to the signals; breadcrumbs, states and exceptions go to the current account's error client.
 * Events and breadcrumbs wait in an idle queue with their time already taken, and the queue is
 * emptied before a capture, snapshot, flush, account change or shutdown. Operations started
 * through the headless sink are tracked until they end or are interrupted. With another account
 * the states and breadcrumbs are set up again, while the signals and window listeners stay.
 */
import { type Context, ROOT_CONTEXT, SpanKind, SpanStatusCode, trace } from "@opentelemetry/api";
import { hasDatabases } from "@/lib/has-databases";
import { IdleQueue } from "@/lib/idle";
import { isRecord } from "@/lib/is-record";
import { pathHider } from "@/lib/telemetry/hide-paths";
import { diagnosticValue } from "@/lib/telemetry/sanitize";
import { ActiveOperations, stallError } from "../active-operations";
import type { PageTelemetryClient, PageTelemetryOptions } from "../app-telemetry";
import { id, moment } from "../errors/measures";
import type { CaptureOptions, SnapshotOptions, SnapshotResult } from "../errors/types";
import { type LogLevelName, severities } from "../log-levels";
import {
  type Attributes,
  type Outcome,
  type SpanRecord,
  type TelemetrySink,
  telemetryKind,
} from "../operations";
import type { BrowserErrorClient } from "../outbox/browser-error-client";
import { createTabErrorOutboxNames, type TabErrorOutboxNames } from "../outbox/tab-names";
import { mostWaiting, signalUrls } from "../signal-limits";
import type { OpenSpan, Signals } from "../signals";
import type { TraceCarrier } from "../trace-carrier";
import { carrierSetter, contextFromCarrier, tracePropagator } from "../trace-context";
import { AccountErrors } from "./account-errors";
import { type FlatAttributes, normalizeAttributes } from "./attributes";
import { installBrowserBreadcrumbs } from "./breadcrumbs";
import { resolveTelemetryEndpoint } from "./endpoint";
import { signalsElsewhere } from "./signals-elsewhere";
import { installUiInstrumentation } from "./ui-events";

export type AppTelemetryOptions = PageTelemetryOptions & {
  readonly endpoint?: string;
  /** Off: error reports wait in memory. */
  readonly persistentErrors?: boolean;
  readonly browserInstrumentation?: boolean;
};

const transitionBytes = 512;
/**
 * Bounds the walk through causes, so that an error whose cause leads back to itself ends after 16
 * steps instead of looping for ever.
 */
const maxCauses = 16;

/** These may well be silent for long. */
const isPatient = (name: string, attributes: Attributes) =>
  attributes["rpc.stream"] === true || name === "sync.runChannel" || name === "queue.delivery";

/** The folder that the desktop app loads the page from; a browser's page has none to hide. */
const ownFolders = () =>
  location.protocol === "file:" ? [decodeURI(new URL(".", location.href).pathname)] : [];

/**
 * Reads the descriptor, so that no getter runs: an accessor gives undefined, like a missing key.
 */
const ownData = (owner: object, key: string): unknown =>
  Object.getOwnPropertyDescriptor(owner, key)?.value;

/** The error and what caused it; null when somebody else has reported it. */
function causesOf(error: unknown, isKnown: (cause: object) => boolean): object[] | null {
  // A thrown text gives an empty chain, not null, so it is reported each time; there is no object
  // to know it by. If A is caused by B and B is known, A gives null too.
  const chain: object[] = [];
  for (let at = error; chain.length < maxCauses; at = ownData(at, "cause")) {
    if (typeof at !== "object" || at === null) break;
    if (isKnown(at) || ownData(at, "remoteTelemetry") === true) return null;
    chain.push(at);
  }
  return chain;
}

/**
 * The page's telemetry. Errors belong to whoever is signed in: with another account all that has to do
 * with them is made anew, and what was taken from here before does nothing any more.
 */
class PageTelemetry implements PageTelemetryClient {
  readonly #options: AppTelemetryOptions;
  readonly #endpoint: string;
  /** Of this load of the page. */
  readonly #tabId: string;
  readonly #signals: Signals;
  readonly #errorsOfAccount: AccountErrors;
  readonly #clean = pathHider(ownFolders());
  readonly #isInstrumented: boolean;
  readonly #operations = new ActiveOperations();
  /**
   * Run at shutdown only. The breadcrumbs belong to one account and come off through
   * #stopBreadcrumbs instead.
   */
  readonly #disposers: (() => void)[] = [];
  /** Several records come with each live message, and nobody waits for them. Errors tell of all before. */
  readonly #later = new IdleQueue(mostWaiting);
  /** By name: what the app tells of itself, whoever is signed in. */
  readonly #states = new Map<string, { readonly read: () => unknown; unregister: () => void }>();
  /**
   * Counts the captures that got past the first check, also those of errors already known, so
   * totalMs / count is the mean time of these.
   */
  readonly #captures = { count: 0, totalMs: 0, maxMs: 0, failed: 0 };

  #isClosed = false;
  /**
   * Errors already emitted, with their causes. Being weak, it doesn't keep them in memory.
   */
  #captured = new WeakSet<object>();
  #stopBreadcrumbs: () => void = () => {};

  constructor(
    options: AppTelemetryOptions,
    endpoint: string,
    signals: Signals,
    resource: Record<string, string> & { readonly "service.instance.id": string },
    names: TabErrorOutboxNames | null,
  ) {
    this.#options = options;
    this.#endpoint = endpoint;
    this.#signals = signals;
    this.#tabId = resource["service.instance.id"];
    this.#isInstrumented =
      options.browserInstrumentation !== false && typeof window !== "undefined";
    this.#errorsOfAccount = new AccountErrors({
      url: signalUrls(endpoint).logs,
      resource,
      clean: this.#clean,
      names,
      lose: () => signals.lose(),
    });
    // Needs the error client, the tab id and #isInstrumented, so these are set above it.
    this.#setUp();
    this.#disposers.push(
      this.#operations.watch((operation, idleMs) => this.#tellStall(operation, idleMs)),
    );
    if (this.#isInstrumented) this.#instrument();
  }

  /**
   * Bound to the error client of the moment it is asked for. After a change of account or a
   * shutdown its calls do nothing, and `start` gives an empty carrier, so callers need a new sink
   * then.
   */
  headless(): TelemetrySink {
    const errors = this.#errors;
    const isCurrent = () => !this.#isClosed && errors === this.#errors;
    return {
      start: (name, attributes, parent, links) =>
        isCurrent()
          ? this.#start(errors, name, attributes, parent, links)
          : { context: {}, end() {} },
      event: (name, attributes, carrier) => {
        if (isCurrent()) this.event(name, attributes, carrier);
      },
      progress: (carrier) => {
        if (isCurrent()) this.#operations.progress(contextFromCarrier(carrier));
      },
      state: (name, read) =>
        isCurrent() ? errors.registerState(name, { read: () => this.#plain(read()) }) : () => {},
    };
  }

  event(name: string, attributes: Attributes = {}, carrier?: TraceCarrier): void {
    if (this.#isClosed) return;
    this.#tell(name, normalizeAttributes(attributes, this.#clean), contextFromCarrier(carrier));
  }

  #tell(name: string, flat: FlatAttributes, context: Context): void {
    if (this.#isClosed) return;
    this.#operations.progress(context);
    // The time is taken now because the queued work may run much later. That work looks up #errors
    // and #whose() only when it runs, which is why the queue is emptied when an account is left.
    const at = moment();
    this.#later.add(() => {
      this.#errors.addBreadcrumb(name, flat, { context, at });
      this.#signals.events.add(1, { kind: telemetryKind(name) });
      this.#signals.logger.emit({
        body: this.#clean(name),
        severityNumber: severities.debug,
        severityText: "DEBUG",
        timestamp: at.unixMs,
        context,
        attributes: { ...flat, "event.name": name, ...this.#whose() },
      });
    });
  }

  /**
   * `data` is held as given until the queue runs, so callers must hand over an object that nobody
   * changes afterwards.
   */
  #remember(name: string, data: unknown, context?: Context): void {
    const at = moment();
    this.#later.add(() => this.#errors.addBreadcrumb(name, data, { context, at }));
  }

  log(namespace: string, level: LogLevelName, message: string, data?: object): void {
    if (this.#isClosed) return;
    const safe = this.#plain(data);
    const body = this.#clean(message);
    // Comes before the capture, so that the message stands among the error's breadcrumbs; the
    // capture itself is given only the error and the namespace.
    this.#remember(`log.${namespace}`, { level, message: body, data: safe });
    const error = level === "error" ? errorIn(data) : undefined;
    // An Error logged at level "error" becomes an error report in place of a log record. The same
    // Error logged at another level stays a log record.
    if (error) {
      this.capture(error, { handled: true, groupKey: namespace });
      return;
    }
    this.#signals.logger.emit({
      body,
      severityNumber: severities[level],
      severityText: level.toUpperCase(),
      attributes: {
        "log.namespace": namespace,
        "app.data": JSON.stringify(safe),
        ...this.#whose(),
      },
    });
  }

  capture(error: unknown, options: CaptureOptions = {}): void {
    this.#capture(error, options, this.#errors);
  }

  state(name: string, read: () => unknown): () => void {
    if (this.#isClosed) return () => {};
    this.#states.get(name)?.unregister();
    const unregister = this.#errors.registerState(name, { read: () => this.#plain(read()) });
    const state = { read, unregister };
    this.#states.set(name, state);
    // The undo of a replaced registration must not remove its successor, hence the comparison.
    // `state.unregister` is read at this late point because #setUp puts in a new one for each
    // error client.
    return () => {
      if (this.#states.get(name) !== state) return;
      state.unregister();
      this.#states.delete(name);
    };
  }

  /**
   * Both values go into a breadcrumb; the signals get no more than a count by kind.
   */
  transition(name: string, previous: unknown, current: unknown): void {
    if (this.#isClosed) return;
    const change = diagnosticValue({ previous, current }, transitionBytes, this.#clean);
    this.#remember(`${name}.changed`, change);
    this.#signals.events.add(1, { kind: telemetryKind(name) });
  }

  async setAccount(account: string | null): Promise<void> {
    if (this.#isClosed) return;
    await this.#errorsOfAccount.setAccount(account, {
      // Interrupting comes first, since an operation that ends queues its last record, which
      // `finish` then writes. The breadcrumbs must come off, or the next installation would throw
      // because the page still has an owner.
      leave: () => {
        this.#operations.interruptAll();
        this.#later.finish();
        this.#stopBreadcrumbs();
      },
      enter: () => {
        // An error reported for the former account may be reported again for this one.
        this.#captured = new WeakSet();
        this.#setUp();
        this.event("auth.identity.changed", { authenticated: account !== null });
      },
    });
  }

  async flush(): Promise<void> {
    this.#later.finish();
    // Lets either side finish when the other fails, and doesn't reject for either.
    await Promise.allSettled([this.#errorsOfAccount.flush(), this.#signals.flush()]);
  }

  async shutdown(): Promise<void> {
    if (this.#isClosed) return;
    // Has to come before #isClosed is set: after that #tell returns at once, and the last records
    // of the interrupted operations would be lost.
    this.#operations.interruptAll();
    this.#later.finish();
    this.#isClosed = true;
    for (const dispose of this.#disposers) dispose();
    this.#stopBreadcrumbs();
    await this.#errorsOfAccount.close();
    await Promise.allSettled([this.#errorsOfAccount.shutdown(), this.#signals.shutdown()]);
  }

  snapshot(options?: SnapshotOptions): SnapshotResult {
    if (this.#isClosed) return { status: "unavailable", reason: "closed" };
    // Otherwise breadcrumbs still in the queue would be missing from the snapshot.
    this.#later.finish();
    return this.#errors.snapshot(options);
  }

  stats = () => this.#errors.stats();
  deliveryStats = () => this.#errors.outbox?.stats();
  diagnostics = () => ({
    ...this.#signals.delivery.snapshot(),
    capture: { ...this.#captures },
  });

  readonly #plain = (value: unknown) => diagnosticValue(value, undefined, this.#clean);

  /**
   * Looked up at each use, because a change of account replaces the client. Comparing a kept
   * client with this one shows whether work belongs to a former account.
   */
  get #errors(): BrowserErrorClient {
    return this.#errorsOfAccount.client;
  }

  get #account(): string | null {
    return this.#errorsOfAccount.account;
  }

  /** Which load of the page, and which account, a record comes from. */
  #whose(): Record<string, string> {
    return {
      "app.tab.id": this.#tabId,
      ...(this.#account !== null && { "enduser.id": this.#account }),
    };
  }

  /** Tells a new error client of the page. */
  #setUp(): void {
    const errors = this.#errors;
    const { service, version, commit, environment } = this.#options;
    const platform = globalThis.navigator?.platform || "unknown";
    errors.registerState("app", {
      read: () => ({ service, version, commit, environment, platform }),
    });
    errors.registerState("telemetry.delivery", {
      read: () => this.#plain({ ...this.diagnostics(), sdk: errors.stats() }),
    });
    errors.registerState("runtime", {
      read: () => ({
        accountId: this.#account,
        tabId: this.#tabId,
        active: this.#operations.describe(),
      }),
    });
    // None exist yet when the constructor calls this. Later it moves the app's states to the new
    // client and swaps their `unregister` to match.
    for (const [name, state] of this.#states) {
      state.unregister = errors.registerState(name, { read: () => this.#plain(state.read()) });
    }
    if (!this.#isInstrumented) return;
    // Stands between the breadcrumbs and the error client: requests go through the same queue as
    // events and so keep their order with them, while disposal still comes from the client itself.
    const remembers = {
      addBreadcrumb: (name: string, data: object, { context }: { readonly context: Context }) =>
        this.#remember(name, data, context),
      onDispose: errors.onDispose,
    };
    this.#stopBreadcrumbs = installBrowserBreadcrumbs(remembers, {
      fetch: true,
      xhr: true,
      navigation: true,
      excludeUrls: Object.values(signalUrls(this.#endpoint)),
    });
  }

  #start(
    errors: BrowserErrorClient,
    name: string,
    given: Attributes,
    parent: TraceCarrier | undefined,
    links: readonly TraceCarrier[] = [],
  ): SpanRecord {
    const attributes = normalizeAttributes(given, this.#clean);
    const parentContext = contextFromCarrier(parent);
    const span = this.#signals.tracer.startSpan(
      name,
      {
        kind: name.startsWith("rpc.") ? SpanKind.CLIENT : SpanKind.INTERNAL,
        attributes: { ...attributes, ...this.#whose() },
        links: links.flatMap((link) => {
          // A carrier that holds no span makes no link.
          const context = trace.getSpanContext(contextFromCarrier(link));
          return context ? { context } : [];
        }),
      },
      parentContext,
    );
    // Built on the root context, so that only the span's identity travels on. The carrier filled
    // from it is what callers pass as `parent` for work inside this operation.
    const context = trace.setSpanContext(ROOT_CONTEXT, span.spanContext());
    const carrier: TraceCarrier = {};
    tracePropagator.inject(context, carrier, carrierSetter);
    const startedAt = performance.now();
    let isOver = false;
    const end = (outcome: Outcome, error?: unknown) => {
      // The first end counts: when an operation was interrupted as "cancelled" and its own code
      // ends it with an error afterwards, the second call changes nothing.
      if (isOver) return;
      isOver = true;
      const durationMs = performance.now() - startedAt;
      this.#operations.remove(context);
      span.setAttribute("operation.outcome", outcome);
      this.#signals.durations.record(durationMs, { kind: telemetryKind(name), outcome }, context);
      // A cancelled operation is no failure: it sets no error status and reports nothing.
      if (outcome === "error" || outcome === "timeout") {
        span.setStatus({ code: SpanStatusCode.ERROR });
        // The call that made the attempt tells of it.
        if (!name.startsWith("rpc.attempt.")) {
          const state = { operation: name, outcome };
          this.#capture(error, { context, handled: true, groupKey: name, state }, errors);
        }
      }
      // An operation may outlive its account. Its span and duration are still recorded, but its
      // breadcrumb must not land with the next account's client.
      if (errors === this.#errors)
        this.#tell(`${name}.completed`, { outcome, durationMs }, context);
      span.end();
    };
    // Added before the start is told, since #tell notes progress on this very context.
    this.#operations.add({
      name,
      context,
      parent: parentContext,
      isWatched: !isPatient(name, attributes),
      interrupt: () => end("cancelled"),
    });
    this.#tell(`${name}.started`, attributes, context);
    return { context: carrier, end };
  }

  #capture(error: unknown, options: CaptureOptions, errors: BrowserErrorClient): void {
    if (this.#isClosed || errors !== this.#errors) return;
    // Brings the breadcrumbs of what happened before the error to the client before the report is
    // made.
    this.#later.finish();
    const startedAt = performance.now();
    let span: OpenSpan | undefined;
    try {
      const chain = causesOf(error, (cause) => this.#captured.has(cause));
      if (!chain) return;
      let context: Context = options.context ?? ROOT_CONTEXT;
      // An error outside any operation gets a span of its own, so that its report belongs to a
      // trace. A context that already has a span is used as it is.
      if (!trace.getSpan(context)) {
        const { groupKey = "unknown", handled = true } = options;
        const attributes = { "error.group": groupKey, "error.handled": handled };
        span = this.#signals.tracer.startSpan("error.capture", { attributes }, context);
        context = trace.setSpanContext(context, span.spanContext());
      }
      const { status } = errors.captureException(error, {
        ...options,
        context,
        attributes: { ...options.attributes, ...this.#whose() },
      });
      // Only an emitted error is marked, together with its causes; one that the client didn't emit
      // can still be reported later.
      if (status === "emitted") for (const known of chain) this.#captured.add(known);
    } catch {
      // What goes wrong while reporting becomes a count and a loss, so that code handling one
      // error isn't handed a second.
      this.#captures.failed++;
      this.#signals.lose();
    } finally {
      span?.setStatus({ code: SpanStatusCode.ERROR });
      span?.end();
      const tookMs = performance.now() - startedAt;
      this.#captures.count++;
      this.#captures.totalMs += tookMs;
      this.#captures.maxMs = Math.max(this.#captures.maxMs, tookMs);
    }
  }

  #tellStall({ name, context }: { name: string; context: Context }, idleMs: number): void {
    const attributes = { "operation.name": name };
    const span = this.#signals.tracer.startSpan("operation.stalled", { attributes }, context);
    // With the new span in its context, the capture opens none of its own, and the report belongs
    // to "operation.stalled" beneath the operation that stalled.
    this.capture(stallError(), {
      context: trace.setSpanContext(context, span.spanContext()),
      handled: true,
      groupKey: `stalled.${name}`,
      state: { operation: name, idleMs },
    });
    span.setStatus({ code: SpanStatusCode.ERROR });
    span.end();
  }

  #instrument(): void {
    // One signal for the listeners below, so that a single abort at shutdown takes them all off.
    const stop = new AbortController();
    const { signal } = stop;
    const onLine = () => this.event("browser.network", { online: navigator.onLine });
    // Some error events carry only a message, which is then made into an Error.
    window.addEventListener(
      "error",
      ({ error, message }) => this.capture(error ?? new Error(message), { handled: false }),
      { signal },
    );
    window.addEventListener(
      "unhandledrejection",
      ({ reason }) => this.capture(reason, { handled: false }),
      { signal },
    );
    window.addEventListener("online", onLine, { signal });
    window.addEventListener("offline", onLine, { signal });
    window.addEventListener(
      "pagehide",
      () => {
        this.event("browser.pagehide");
        // One that was visible is told to be hidden next, and sends all at once then.
        if (document.visibilityState === "hidden") void this.flush();
      },
      { signal },
    );
    document.addEventListener(
      "visibilitychange",
      () => {
        const { visibilityState: state } = document;
        this.event("browser.visibility", { state });
        if (state === "hidden") void this.flush();
      },
      { signal },
    );
    this.#disposers.push(() => stop.abort(), installUiInstrumentation(this));
  }
}

/** An error that somebody logs, by itself or as a member. */
function errorIn(data: object | undefined): Error | undefined {
  if (data instanceof Error || !isRecord(data)) return data instanceof Error ? data : undefined;
  // Goes one level deep and takes the first match: { id: 7, cause: error } gives `error`, but an
  // Error inside a nested object isn't found.
  for (const key of Object.keys(data)) {
    const value = ownData(data, key);
    if (value instanceof Error) return value;
  }
  return undefined;
}

export async function createAppTelemetry(
  options: AppTelemetryOptions,
): Promise<PageTelemetryClient> {
  const endpoint = (options.endpoint ?? resolveTelemetryEndpoint()).replace(/\/$/, "");
  // Leaves out the instance id, which is new with each call and would give every load of the page
  // metric series of its own.
  const metricResource = {
    "service.name": options.service,
    "deployment.environment.name": options.environment,
  };
  const resource = {
    ...metricResource,
    "service.version": options.version,
    "service.instance.id": id(),
    "vcs.ref.head.revision": options.commit,
  };
  const signals = signalsElsewhere({ endpoint, scope: "ulmera.client", resource, metricResource });
  const hasOutbox = options.persistentErrors !== false && hasDatabases();
  const names = hasOutbox ? await createTabErrorOutboxNames(() => signals.lose()) : null;
  try {
    return new PageTelemetry(options, endpoint, signals, resource, names);
  } catch (error) {
    // The constructor throws, for example, when the page's breadcrumbs already have an owner. What
    // was opened for it is closed before the error goes on.
    await signals.shutdown();
    await names?.close();
    throw error;
  }
}
