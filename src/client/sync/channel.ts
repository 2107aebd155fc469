import type { SyncResponse } from "@proto/ulmera/v1/events/service_pb";
import type { OperationHandle } from "@/telemetry/operations";
import { coreLog } from "@/wire/core-logger";
import type { CallOptions } from "@/wire/rpc-call";
import { BatchApplier } from "./batch-applier";
import type { SyncClock } from "./clock";
import type { SyncClient } from "./context";
import { type SyncRequestInit, SyncRequestQueue } from "./request-queue";

type ChannelHandlers = {
  apply(response: SyncResponse): void | Promise<void>;
  /** Runs after every slice of what is applied. */
  settle(): Promise<void>;
};

/** One `Sync` stream, from its first request to its end. */
export class Channel {
  readonly #requests = new SyncRequestQueue();
  readonly #abort = new AbortController();
  readonly #applier: BatchApplier<SyncResponse>;
  #failure: { error: unknown } | null = null;

  constructor({ apply, settle }: ChannelHandlers, clock: SyncClock) {
    const fail = (error: unknown) => {
      this.#failure = { error };
      this.end();
    };
    this.#applier = new BatchApplier({ apply, settle, fail }, clock);
  }

  /** Everything that arrived is applied. */
  get isIdle(): boolean {
    return this.#applier.isEmpty;
  }

  /** Resolves between what has arrived so far and what comes later. */
  caughtUp(): Promise<void> {
    return this.#applier.caughtUp();
  }

  send(kind: SyncRequestInit["kind"]): void {
    this.#requests.push({ kind });
  }

  /** Reads until the stream ends; fails with what broke it, or with what couldn't be applied. */
  async read(sync: SyncClient, operation: OperationHandle): Promise<void> {
    const options = operation.options<CallOptions>({ signal: this.#abort.signal });
    try {
      for await (const response of sync.sync(this.#requests.drain(), options)) {
        coreLog.debug("sync response", response.kind.case);
        await this.#applier.push(response);
        if (this.#abort.signal.aborted) break;
      }
    } catch (error) {
      this.#failure ??= { error };
    }
    this.end();
    if (this.#failure) throw this.#failure.error;
  }

  /** Nothing that arrived is applied any more: the next stream brings it again. */
  end(): void {
    this.#applier.close();
    this.#requests.close();
    this.#abort.abort();
  }
}
