import { OneByOne } from "@/lib/one-by-one";
import type { OperationTelemetry } from "@/telemetry/operations";
import { sanitizeTraceCarrier, type TraceCarrier } from "@/telemetry/trace-carrier";
import { coreLog } from "@/wire/core-logger";
import { type Codec, jsonCodec } from "../cache/codecs";
import type { StorageTable } from "../cache/storage";

export type IntentStoreOptions<Value> = {
  kind: string;
  table: StorageTable<Uint8Array>;
  codec: Codec<Value>;
  /** Where the traces lie, among other things. */
  contextTable: StorageTable<Uint8Array>;
  telemetry: OperationTelemetry;
};

const traceCodec = jsonCodec<unknown>();

/** Keeps intents over a reload, each with the trace of the action behind it. */
export class IntentStore<Value> {
  readonly #options: IntentStoreOptions<Value>;
  readonly #writes = new OneByOne();

  constructor(options: IntentStoreOptions<Value>) {
    this.#options = options;
  }

  /** How many keys are being written. */
  get writing(): number {
    return this.#writes.size;
  }

  /** Whether it is stored. A value that can't be is delivered all the same. */
  async put(key: string, value: Value, trace: TraceCarrier): Promise<boolean> {
    const { table, codec, contextTable } = this.#options;
    try {
      await this.#writes.run(async () => {
        const stored = table.set(key, codec.encode(value));
        await Promise.all([
          stored,
          contextTable.set(this.#contextKey(key), traceCodec.encode(trace)),
        ]);
      }, key);
      return true;
    } catch (error) {
      coreLog.warn("intent: persist failed", { key }, error);
      return false;
    }
  }

  /** A value that can't be deleted is only delivered once more. */
  async del(key: string): Promise<void> {
    const { kind, table, contextTable, telemetry } = this.#options;
    const deleteBoth = async () => {
      await Promise.all([table.del(key), contextTable.del(this.#contextKey(key))]);
    };
    try {
      await telemetry.run(`queue.intent.${kind}.delete`, () => this.#writes.run(deleteBoth, key));
    } catch (error) {
      coreLog.debug("intent: delete failed", { key }, error);
    }
  }

  /** What can't be read is dropped. */
  async *loadAll(): AsyncGenerator<{ key: string; value: Value; trace: TraceCarrier }> {
    const { kind, table, codec, telemetry } = this.#options;
    for (const [key, bytes] of Object.entries(await table.getAll())) {
      let value: Value;
      try {
        value = codec.decode(bytes);
      } catch (error) {
        telemetry.event(`queue.intent.${kind}.corrupt`, { key });
        coreLog.warn("intent: corrupt record dropped", { key }, error);
        await this.del(key);
        continue;
      }
      yield { key, value, trace: await this.#traceOf(key) };
    }
  }

  async #traceOf(key: string): Promise<TraceCarrier> {
    const { kind, contextTable, telemetry } = this.#options;
    try {
      const bytes = await contextTable.get(this.#contextKey(key));
      return bytes ? sanitizeTraceCarrier(traceCodec.decode(bytes)) : {};
    } catch {
      // Only the link to the action is lost.
      telemetry.event("queue.intent.context.invalid", { kind, key });
      return {};
    }
  }

  #contextKey(key: string): string {
    return `telemetry.intent.${this.#options.kind}.${key}`;
  }
}
