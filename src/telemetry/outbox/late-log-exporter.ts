import type { ReadableLogRecord } from "@opentelemetry/sdk-logs";
import { loadWhenIdle } from "@/lib/idle";
import { CollectorExporter, type CollectorExporterOptions } from "../collector";

const loadAfterMs = 3000;

const loadEncoder = async () => {
  const { encodeLogs } = await import("../encode-logs");
  return encodeLogs;
};

/**
 * Sends records to the collector. The code that encodes them comes with the first of them, or once the
 * start of the app is over: until then an error waits, but the first screen doesn't.
 */
export class LateLogExporter extends CollectorExporter<ReadableLogRecord[]> {
  readonly #stopWaiting = loadWhenIdle(() => void loadEncoder().catch(() => {}), loadAfterMs);

  constructor(options: Omit<CollectorExporterOptions<ReadableLogRecord[]>, "encode">) {
    const encode = async (records: ReadableLogRecord[]) => (await loadEncoder())(records);
    super({ ...options, encode });
  }

  override shutdown(): Promise<void> {
    this.#stopWaiting();
    return super.shutdown();
  }
}
