import type { EphemeralEvent } from "@proto/ulmera/v1/events/ephemeral_pb";
import type { SyncEvent } from "@proto/ulmera/v1/events/events_pb";
import { TableStore } from "@/lib/store/table-store";
import { uuidToString } from "@/schema/ids";
import { OperationTelemetry, type TelemetrySink } from "@/telemetry/operations";
import { coreLog } from "@/wire/core-logger";
import type { AuthLostListener, RpcAuth } from "@/wire/interceptors/auth";
import { createRpcClients } from "@/wire/rpc-clients";
import { createRpcTransport } from "@/wire/rpc-transport";
import { SocketSupervisor, type SupervisorOptions } from "@/wire/socket-supervisor";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import type { SocketFactory } from "@/wire/wire-socket";
import type { WsTransport } from "@/wire/ws-transport";
import { StorageDelegate } from "../cache/storage-delegate";
import { type ReturnedWords, takeWordsBack } from "../drafts/returned-words";
import type { UploadAttachment } from "../queue/attachment-uploads";
import { createIntents, type Intents } from "../queue/intents";
import { SendQueue } from "../queue/send-queue";
import { type CursorStore, MemoryCursorStore } from "../sync/cursor-stores";
import { SyncEngine } from "../sync/sync-engine";
import { World } from "../world/world";
import { fileRefOf } from "../zones/file-refs";
import { StreamPlaces } from "./stream-places";
import { createZones, type ZoneSettings, type Zones } from "./zones";

export type CoreOptions = ZoneSettings & {
  /** Absolute, ws or wss. */
  url: string;
  auth: RpcAuth;
  telemetry?: TelemetrySink | null;
  /** Makes the client one of a guest, who has no account and follows a single timeline. */
  guest?: { selfId: string; timelineId: string };
  /** Replaces the supervisor and its sockets. */
  createSocket?: SocketFactory;
  reconnectBackoff?: SupervisorOptions;
  /** Where the sync cursors are kept while there is no offline cache. */
  cursorStorage?: CursorStore;
  onAuthLost?: AuthLostListener;
  onEphemeral?(event: EphemeralEvent): void;
  onEvent?(event: SyncEvent): void;
};

/** The parts that a client is made of, joined and at rest. */
export class ClientCore {
  readonly telemetry: OperationTelemetry;
  readonly world = new World();
  /** The posts that the user hasn't been told of, by id. The tabs copy it with the world. */
  readonly untoldNews = new TableStore<true>();
  /** The tabs copy it too. */
  readonly returnedWords = new TableStore<ReturnedWords>();
  readonly supervisor: SocketSupervisor | null;
  /** Keeps the sync cursors while there is no offline cache. */
  readonly cursorStorage: CursorStore;
  readonly places: StreamPlaces;
  readonly engine: SyncEngine;
  readonly queue: SendQueue;
  /** Keeps the intents. */
  readonly storage = new StorageDelegate();
  readonly intents: Intents;
  readonly zones: Zones;
  readonly #transport: WsTransport;

  constructor(options: CoreOptions) {
    const { world } = this;
    const telemetry = new OperationTelemetry(options.telemetry);
    this.telemetry = telemetry;
    this.supervisor = options.createSocket ? null : new SocketSupervisor(options.reconnectBackoff);
    this.#transport = createRpcTransport(options, this.supervisor);
    const rpc = createRpcClients(this.#transport);
    this.cursorStorage = options.cursorStorage ?? new MemoryCursorStore();
    this.places = new StreamPlaces(this.cursorStorage);
    this.engine = new SyncEngine({
      world,
      sync: rpc.sync,
      storage: this.places,
      guest: options.guest,
      telemetry,
      hooks: {
        onAuthLost: options.onAuthLost,
        onEphemeral: options.onEphemeral,
        onEvent: options.onEvent,
        onNewsPublished: (post) => void this.zones.news.applyPublished(post),
        onNewsChanged: (post) => void this.zones.news.applyChanged(post),
        onNewsRemoved: (postId) => this.zones.news.applyRemoved(postId),
        onMessageApplied: (randomId) => this.queue.confirm(randomId),
        onWordsReturned: (message) => {
          const { returnedWords, zones } = this;
          takeWordsBack({ world, timeline: zones.timeline, returnedWords }, message);
        },
        onMembershipGranted: (chatId) => this.#openChat(chatId),
        onTimelineRecovered: (timelineId) => void this.zones.timeline.reopen(timelineId),
      },
    });
    this.queue = new SendQueue({
      telemetry,
      upload: (...upload) => this.#upload(...upload),
      send: (request, { trace, scheduleAtMs }) =>
        telemetry.withContext<Promise<unknown>>(trace, () =>
          scheduleAtMs === undefined
            ? this.zones.timeline.sendNow(request)
            : this.zones.timeline.scheduleRequest(request, scheduleAtMs),
        ),
    });
    this.zones = createZones({
      ...options,
      world,
      rpc,
      engine: this.engine,
      queue: this.queue,
      intents: () => this.intents,
      telemetry,
      onNewsPublished: ({ id }) => this.untoldNews.setKey(uuidToString(id) ?? "", true),
    });
    this.intents = createIntents(world, this.storage, this.zones.timeline, telemetry);
  }

  /** Resolves when everything that was asked for is answered and written. False if nothing was. */
  async allAnswered(): Promise<boolean> {
    const wasWaiting = await this.#transport.allAnswered();
    // Whoever asked has their turn before.
    await new Promise((resolve) => setTimeout(resolve));
    return wasWaiting;
  }

  /** The user is back, or wants no more pause. */
  retryConnection(): void {
    this.supervisor?.retryNow();
    this.#transport.look();
  }

  /** Something changed for the better: whatever waits tries again. */
  kick(): void {
    this.queue.kick();
    for (const intents of Object.values(this.intents)) intents.kick();
  }

  /** Everything that an old token held up goes on. */
  sessionRenewed(): void {
    this.engine.resumeAuth();
    this.kick();
  }

  /** For good, and at once: nothing leaves this page any more. */
  end(): void {
    // Before the connection: a send that fails with it would count as refused.
    this.queue.stop();
    for (const intents of Object.values(this.intents)) intents.stop();
    void this.engine.stop();
    this.supervisor?.disable();
    this.#transport.close();
  }

  readonly #upload: UploadAttachment = (media, onProgress, signal, trace) =>
    this.telemetry.withContext(trace, async () => {
      const file = await this.zones.media.upload(media, { onProgress, signal });
      const fileId = uuidToString(file.id);
      if (fileId === null) throw new UlmeraError(StatusCode.Unknown, "upload echo without id");
      return fileRefOf(this.world, fileId);
    });

  #openChat(chatId: string): void {
    this.engine
      .openChat(chatId)
      .catch((error) => coreLog.warn("openChat after membership failed", chatId, error));
  }
}
