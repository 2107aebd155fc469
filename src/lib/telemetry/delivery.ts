/*
 * Keeps two maps of numbers, counts and gauges, that a telemetry client's own instruments and
 * wrapped exporters write into. Counters with an error type also report the loss at once through
 * the callback. Observable counters are asked only when a snapshot is taken, which then copies
 * both maps.
 */
import {
  type Attributes,
  createNoopMeter,
  type MeterProvider,
  type ObservableCallback,
} from "@opentelemetry/api";

/** What a result tells of an export; 0 is success. */
type ExportResult = { readonly code: number; readonly error?: Error };
type Exporter<Records, Result extends ExportResult> = {
  export(records: Records, done: (result: Result) => void): void;
};

export type DeliverySnapshot = {
  readonly counts: Readonly<Record<string, number>>;
  readonly gauges: Readonly<Record<string, number>>;
};

export type DeliveryDiagnostics = {
  /** For the processors of a telemetry client, which measure themselves through it. */
  readonly provider: MeterProvider;
  /** Counts how the exports of a signal end. Gives the same exporter back. */
  observeExporter<Records, Result extends ExportResult, Kind extends Exporter<Records, Result>>(
    exporter: Kind & Exporter<Records, Result>,
    signal: string,
  ): Kind;
  /**
   * Asks the observable instruments first, then returns copies: later counts don't change a
   * snapshot already taken.
   */
  snapshot(): DeliverySnapshot;
};

/**
 * Gives the last part of a counter's name. Code 0 wins over any error that comes along; of the
 * failures only the numbers 413 and 429 keep their own name, so an error with code 500 gives
 * "failed", as does a result without an error.
 */
function outcomeOf({ code, error }: ExportResult): string {
  const status = (error as { code?: unknown } | undefined)?.code;
  if (code === 0) return "ok";
  return status === 413 || status === 429 ? String(status) : "failed";
}

/** Whether telemetry itself arrives: measured here, and told with each error instead of exported. */
export function createDeliveryDiagnostics(
  onLoss: (count: number) => void = () => {},
): DeliveryDiagnostics {
  const counts = new Map<string, number>();
  const gauges = new Map<string, number>();
  const observed = new Map<string, Set<ObservableCallback>>();
  const add = (to: Map<string, number>, name: string, value: number) =>
    to.set(name, (to.get(name) ?? 0) + value);

  const silent = createNoopMeter();
  // With the no-op meter as prototype, instruments that aren't replaced here, such as histograms,
  // still exist and do nothing.
  const meter: typeof silent = Object.assign(Object.create(silent), {
    createCounter: (name: string) => ({
      add(value: number, attributes?: Attributes) {
        const error = attributes?.["error.type"];
        // Every other error type shares one name: 1 with "timeout" adds 1 to the name's `.failed`.
        const failure = error === "queue_full" ? "queue_full" : "failed";
        add(counts, `${name}.${error ? failure : "ok"}`, value);
        if (error) onLoss(value);
      },
    }),
    createUpDownCounter: (name: string) => ({
      add: (value: number) => void add(gauges, name, value),
    }),
    createObservableUpDownCounter(name: string) {
      const callbacks = new Set<ObservableCallback>();
      observed.set(name, callbacks);
      return {
        addCallback: (callback: ObservableCallback) => void callbacks.add(callback),
        removeCallback: (callback: ObservableCallback) => void callbacks.delete(callback),
      };
    },
  });

  return {
    provider: { getMeter: () => meter },
    observeExporter(exporter, signal) {
      // Taken before the property is replaced, since the wrapper would otherwise call itself
      // without end; bound, so that the exporter keeps its `this`.
      const original = exporter.export.bind(exporter);
      exporter.export = (records, done) => {
        const startedAt = performance.now();
        original(records, (result) => {
          // Noted before the result is passed on, so a snapshot taken inside of `done` already has
          // this export.
          add(counts, `${signal}.export.${outcomeOf(result)}`, 1);
          gauges.set(`${signal}.lastExportMs`, performance.now() - startedAt);
          done(result);
        });
      };
      return exporter;
    },
    snapshot() {
      for (const [name, callbacks] of observed) {
        // Back to 0 first, because each observation adds: several callbacks of one instrument sum
        // up, and the last snapshot's value doesn't count again.
        gauges.set(name, 0);
        const observer = { observe: (value: number) => void add(gauges, name, value) };
        for (const callback of callbacks) void callback(observer);
      }
      return { counts: Object.fromEntries(counts), gauges: Object.fromEntries(gauges) };
    },
  };
}
