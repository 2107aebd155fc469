import type { MessageInitShape } from "@bufbuild/protobuf";
import type { SyncRequestSchema } from "@proto/ulmera/v1/events/service_pb";
import { AsyncQueue } from "@/wire/async-queue";

export type SyncRequestInit = MessageInitShape<typeof SyncRequestSchema>;

/** What one open stream asks of the service. */
export class SyncRequestQueue {
  readonly #requests = new AsyncQueue<SyncRequestInit>();
  #isClosed = false;

  push(request: SyncRequestInit): void {
    this.#requests.push(request);
  }

  /** The stream is over: what wasn't sent yet no longer matters. */
  close(): void {
    this.#isClosed = true;
    this.#requests.end();
  }

  async *drain(): AsyncGenerator<SyncRequestInit> {
    for (;;) {
      const next = await this.#requests.pull();
      if (next.done || this.#isClosed) return;
      yield next.value;
    }
  }
}
