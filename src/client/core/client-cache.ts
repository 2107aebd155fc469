import { coreLog } from "@/wire/core-logger";
import type { CacheKeyProvider } from "../cache/key-providers";
import { type CacheHandle, openOfflineCache } from "../cache/open-offline-cache";
import { type CacheStorage, MemoryStorage } from "../cache/storage";
import { createOutboxStore } from "../queue/outbox-store";
import type { ClientCore } from "./client-core";

export type ClientCacheOptions = { keys: CacheKeyProvider; selfId: string };

/**
 * What a client keeps on the disk. Any tab reads the world from there when it starts, and leaves its
 * outgoing messages there; all the rest belongs to the master. Where nothing can be kept, the client
 * lives in memory.
 */
export class ClientCache {
  readonly #core: ClientCore;
  readonly #options: ClientCacheOptions | undefined;
  #handle: CacheHandle | null = null;
  #opening = Promise.resolve();

  constructor(core: ClientCore, options?: ClientCacheOptions) {
    this.#core = core;
    this.#options = options;
  }

  get isOpen(): boolean {
    return this.#handle !== null;
  }

  /** Shows what the user saw last. */
  open(): Promise<void> {
    if (this.#options) this.#opening = this.#open(this.#options).catch(runInMemory);
    return this.#opening;
  }

  /** This tab is the master: goes on with what wasn't delivered, and keeps everything from now on. */
  async attach(isCurrent: () => boolean): Promise<void> {
    const { places, queue, storage, intents } = this.#core;
    const handle = this.#handle;
    if (!handle) return;
    try {
      await handle.attach();
      if (!isCurrent()) return;
      // Again: a storage of another schema has just been emptied.
      this.#attachOutbox(handle.storage);
      places.keepIn(handle.cursorStorage);
      storage.swap(handle.storage);
      await queue.restore();
      for (const each of Object.values(intents)) if (isCurrent()) await each.restore();
    } catch (error) {
      runInMemory(error);
    }
  }

  /** Another tab is the master. */
  detach(): void {
    this.#handle?.detach();
    this.#core.storage.swap(new MemoryStorage());
  }

  /** Leaves nothing of the user on the disk. */
  async wipe(): Promise<void> {
    await this.#opening;
    const handle = this.#handle;
    this.#handle = null;
    this.#core.places.keepIn(this.#core.cursorStorage);
    await handle?.wipe().catch((error) => coreLog.warn("cache: not wiped", error));
  }

  #open({ keys, selfId: userId }: ClientCacheOptions): Promise<void> {
    const { world, places, telemetry } = this.#core;
    return telemetry.run("cache.initialize", async (operation) => {
      this.#handle = await openOfflineCache({
        world,
        userId,
        keys,
        telemetry,
        parent: operation.context,
        onStorage: (storage) => this.#attachOutbox(storage),
      });
      places.begin(this.#handle.cursors);
      operation.event("cache.hydrated", { entries: this.#handle.hydrated });
    });
  }

  #attachOutbox(storage: CacheStorage): void {
    const [records, blobs] = [storage.table("outbox"), storage.blobTable("outboxBlobs")];
    this.#core.queue.attachOutbox(createOutboxStore(records, blobs));
  }
}

const runInMemory = (error: unknown): void =>
  coreLog.warn("offline cache init failed, running memory-only", error);
