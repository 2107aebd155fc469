import { sanitizeTraceCarrier, type TraceCarrier } from "./trace-carrier";

export type Attributes = Record<string, string | number | boolean | undefined>;
export type Outcome = "ok" | "cancelled" | "timeout" | "rejected" | "error";

export type SpanRecord = {
  context: TraceCarrier;
  end(outcome: Outcome, error?: unknown): void;
};

/** What records operations: the page's telemetry client while there is one. */
export type TelemetrySink = {
  start(
    name: string,
    attributes: Attributes,
    parent?: TraceCarrier,
    links?: readonly TraceCarrier[],
  ): SpanRecord;
  event(name: string, attributes: Attributes, carrier?: TraceCarrier): void;
  progress?(carrier?: TraceCarrier): void;
  /** Returns the unregister function. */
  state(name: string, read: () => unknown): () => void;
};

/** Telemetry never breaks its caller. */
export function safeCall<T>(call: () => T, fallback: T): T {
  try {
    return call();
  } catch {
    return fallback;
  }
}

const rejectedCodes = new Set([3, 5, 6, 7, 8, 9, 11, 16]);

export function classifyOutcome(error?: unknown): Outcome {
  if (error === undefined || error === null) return "ok";
  const { name, code, message } = Object(error) as {
    name?: unknown;
    code?: unknown;
    message?: unknown;
  };
  if (name === "AbortError" || code === 1) return "cancelled";
  if (code === -1 && error instanceof Error && message === "upload aborted") return "cancelled";
  if (code === 4) return "timeout";
  return rejectedCodes.has(Number(code)) ? "rejected" : "error";
}

const kinds = new Set(
  (
    "rpc multitab timeline chats users invites media calls notifications events activity device " +
    "bots news client cache sync queue browser desktop auth ui"
  ).split(" "),
);

/** The area of the app that a telemetry name belongs to. */
export function telemetryKind(name: string): string {
  const first = name.split(".", 1)[0] ?? "";
  return kinds.has(first) ? first : "other";
}

/** Starts operations over a sink. Without one, everything it gives does nothing. */
export class OperationTelemetry {
  /** Parent of what is started now. Holds during synchronous code only. */
  dispatchContext: TraceCarrier | undefined;

  constructor(readonly sink?: TelemetrySink | null) {}

  start(
    name: string,
    attributes: Attributes = {},
    parent: TraceCarrier | undefined = this.dispatchContext,
    links: readonly TraceCarrier[] = [],
  ): OperationHandle {
    const span = safeCall(() => this.sink?.start(name, attributes, parent, links), undefined);
    return new OperationHandle(this, span);
  }

  withContext<T>(carrier: TraceCarrier | undefined, work: () => T): T {
    const before = this.dispatchContext;
    this.dispatchContext = carrier;
    try {
      return work();
    } finally {
      this.dispatchContext = before;
    }
  }

  /** Runs a function as an operation that ends when its result, or its promise, is there. */
  run<T>(name: string, work: (operation: OperationHandle) => T, parent?: TraceCarrier): T {
    const operation = this.start(name, {}, parent);
    let result: T;
    try {
      result = operation.run(() => work(operation));
    } catch (error) {
      operation.end(error);
      throw error;
    }
    if (!(result instanceof Promise)) {
      operation.end();
      return result;
    }
    return result.then(
      (value) => {
        operation.end();
        return value;
      },
      (error) => {
        operation.end(error);
        throw error;
      },
    ) as T;
  }

  event(name: string, attributes: Attributes = {}, carrier = this.dispatchContext): void {
    safeCall(() => this.sink?.event(name, attributes, carrier), undefined);
  }

  state(name: string, read: () => unknown): () => void {
    return safeCall(() => this.sink?.state(name, read), undefined) ?? (() => {});
  }

  progress(carrier?: TraceCarrier): void {
    safeCall(() => this.sink?.progress?.(carrier), undefined);
  }
}

/** One started operation. */
export class OperationHandle {
  readonly context: TraceCarrier;
  #ended = false;

  constructor(
    readonly owner: OperationTelemetry,
    readonly span?: SpanRecord,
  ) {
    this.context = sanitizeTraceCarrier(safeCall(() => span?.context, undefined));
  }

  /** A copy of the call options that makes this operation the parent of the call. */
  options<Options extends { headers?: Record<string, string> }>(
    options?: Options,
  ): Options & { headers: Record<string, string> } {
    return { ...options, headers: { ...options?.headers, ...this.context } } as Options & {
      headers: Record<string, string>;
    };
  }

  run<T>(work: () => T): T {
    return this.owner.withContext(this.context, work);
  }

  event(name: string, attributes: Attributes = {}): void {
    this.owner.event(name, attributes, this.context);
  }

  progress(): void {
    this.owner.progress(this.context);
  }

  /** Only the first call counts. */
  end(error?: unknown): void {
    if (this.#ended) return;
    this.#ended = true;
    safeCall(() => this.span?.end(classifyOutcome(error), error), undefined);
  }
}
