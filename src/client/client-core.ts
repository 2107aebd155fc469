/*
 * Builds the parts of one user's client and ties them together. Engine, queue, timeline and
 * intents need each other, so the constructor gives them callbacks that look up the later parts
 * only when called. `start` restores undelivered work before the engine runs, and `stop` ends the
 * parts before it closes the connection they share. In between, a renewed session wakes the
 * engine, the queue and the intents.
 */
import type { Unsubscribe } from "@/lib/store/value-store";
import { OperationTelemetry } from "@/telemetry/operations";
import { coreLog } from "@/wire/core-logger";
import type { RpcAuth } from "@/wire/interceptors/auth";
import { createRpcClients, type RpcClients } from "@/wire/rpc-clients";
import { createRpcTransport, type RpcTransportOptions } from "@/wire/rpc-transport";
import type { WsTransport } from "@/wire/ws-transport";
import { type CacheStorage, MemoryStorage } from "./cache/storage";
import type { UploadAttachment } from "./queue/attachment-uploads";
import { createIntents, type Intents } from "./queue/intents";
import { createOutboxStore } from "./queue/outbox-store";
import { SendQueue } from "./queue/send-queue";
import type { CursorStore } from "./sync/cursor-stores";
import { SyncEngine } from "./sync/sync-engine";
import { World } from "./world/world";
import { createTimelineZone, type TimelineZone } from "./zones/timeline/timeline-zone";

export type ClientCoreOptions = Omit<RpcTransportOptions, "auth"> & {
  auth: RpcAuth & {
    /** Calls back with the user's id whenever his session is new or renewed. */
    onChange?(listener: (userId: string | null) => void): Unsubscribe;
  };
  /** Where what isn't delivered outlives the client. */
  storage?: CacheStorage;
  cursorStorage?: CursorStore;
  upload?: UploadAttachment;
};

/** One user's connection, world, outgoing messages and timelines, without tabs or offline cache. */
export class ClientCore {
  readonly world = new World();
  readonly rpc: RpcClients;
  readonly engine: SyncEngine;
  readonly queue: SendQueue;
  readonly intents: Intents;
  readonly timeline: TimelineZone;

  readonly #transport: WsTransport;
  readonly #auth: ClientCoreOptions["auth"];
  readonly #storage: CacheStorage;
  /**
   * Does nothing until `start` replaces it, so `stop` can also be called on a client that was
   * never started.
   */
  #stopAuthWatch: Unsubscribe = () => {};

  constructor({ storage, cursorStorage, upload, ...options }: ClientCoreOptions) {
    const { world } = this;
    const telemetry = new OperationTelemetry(options.telemetry);
    this.#auth = options.auth;
    // Without a given storage, what isn't delivered is lost with this object.
    this.#storage = storage ?? new MemoryStorage();
    this.#transport = createRpcTransport(options);
    this.rpc = createRpcClients(this.#transport);
    this.engine = new SyncEngine({
      world,
      sync: this.rpc.sync,
      storage: cursorStorage,
      telemetry,
      hooks: {
        onAuthLost: options.onAuthLost,
        // `queue` and `timeline` don't exist yet at this point. The hooks read them from `this`
        // when they run, so none may be called before the constructor is through.
        onMessageApplied: (randomId) => this.queue.confirm(randomId),
        onMembershipGranted: (chatId) => this.#openChat(chatId),
        onTimelineRecovered: (timelineId) => void this.timeline.reopen(timelineId),
      },
    });
    this.queue = new SendQueue({
      telemetry,
      upload,
      // Sends within the trace that came with the message. Only undefined means now; a time of 0
      // would still go to `scheduleRequest`.
      send: (request, { trace, scheduleAtMs }) =>
        telemetry.withContext<Promise<unknown>>(trace, () =>
          scheduleAtMs === undefined
            ? this.timeline.sendNow(request)
            : this.timeline.scheduleRequest(request, scheduleAtMs),
        ),
    });
    this.timeline = createTimelineZone({
      world,
      rpc: this.rpc.timeline,
      queue: this.queue,
      engine: this.engine,
      // A function, because the intents are made from this timeline and so can only come after it.
      intents: () => this.intents,
      telemetry,
    });
    this.intents = createIntents(this.#storage, this.timeline, telemetry);
  }

  /** Resolves once the first state is in the world, or is put off because the line is down. */
  async start(): Promise<void> {
    // A null id, when nobody is signed in, wakes nothing. An `auth` without `onChange` leaves an
    // empty function for `stop` to call.
    this.#stopAuthWatch =
      this.#auth.onChange?.((userId) => userId && this.#sessionRenewed()) ?? (() => {});
    const outbox = createOutboxStore(
      this.#storage.table("outbox"),
      this.#storage.blobTable("outboxBlobs"),
    );
    // The outbox comes before `restore`, so that the queue has a store to restore from.
    this.queue.attachOutbox(outbox);
    await this.queue.restore();
    // One kind after the other; if one fails, `start` rejects and the engine isn't started.
    for (const intents of Object.values(this.intents)) await intents.restore();
    // Comes last, so that messages the engine applies find the restored queue when they are
    // confirmed.
    await this.engine.start();
  }

  /** For good. What isn't delivered stays in the storage. */
  async stop(): Promise<void> {
    // Goes first, so that a session renewed meanwhile can't kick what is being stopped.
    this.#stopAuthWatch();
    this.queue.stop();
    for (const intents of Object.values(this.intents)) intents.stop();
    await this.engine.stop();
    // Waits for the engine, whose calls run over this transport.
    this.#transport.close();
  }

  /** Everything that an old token held up goes on. */
  #sessionRenewed(): void {
    this.engine.resumeAuth();
    this.queue.kick();
    for (const intents of Object.values(this.intents)) intents.kick();
  }

  /**
   * The hook doesn't wait for the chat to open, so a failure is caught and logged here instead of
   * becoming an unhandled rejection.
   */
  #openChat(chatId: string): void {
    this.engine
      .openChat(chatId)
      .catch((error) => coreLog.warn("openChat after membership failed", chatId, error));
  }
}
