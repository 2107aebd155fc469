import { type ExportResult, ExportResultCode } from "@opentelemetry/core";
import type { OTLPLogExporter } from "@opentelemetry/exporter-logs-otlp-proto";
import type { LogRecordExporter, ReadableLogRecord } from "@opentelemetry/sdk-logs";
import { loadWhenIdle } from "@/lib/idle";

const loadAfterMs = 3000;

/**
 * Sends records to the collector. The code for it comes with the first of them, or once the start of
 * the app is over: until then an error waits, but the first screen doesn't.
 */
export function lateLogExporter(
  options: ConstructorParameters<typeof OTLPLogExporter>[0],
): LogRecordExporter {
  let exporter: Promise<LogRecordExporter> | null = null;
  const load = async (): Promise<LogRecordExporter> => {
    const exporters = await import("@opentelemetry/exporter-logs-otlp-proto");
    return new exporters.OTLPLogExporter(options);
  };
  const loaded = () => {
    exporter ??= load().catch((error) => {
      // The line may be back when the next record comes.
      exporter = null;
      throw error;
    });
    return exporter;
  };
  const stopWaiting = loadWhenIdle(() => void loaded().catch(() => {}), loadAfterMs);

  return {
    export(records: ReadableLogRecord[], done: (result: ExportResult) => void) {
      loaded()
        .then((loadedExporter) => loadedExporter.export(records, done))
        .catch((error) => done({ code: ExportResultCode.FAILED, error }));
    },
    forceFlush: async () => (await exporter)?.forceFlush?.(),
    async shutdown() {
      stopWaiting();
      await (await exporter)?.shutdown();
    },
  };
}
