import { OneByOne } from "@/lib/one-by-one";
import { derived } from "@/lib/store/derived";
import { TableStore } from "@/lib/store/table-store";
import { coreLog } from "@/wire/core-logger";
import type { OutboxStore } from "./outbox-store";
import type { PackedMessage, PendingMessage } from "./pending-message";

/** Keeps the stored messages in step with those that wait, once there is a store. */
export class Outbox {
  readonly #pending: TableStore<PendingMessage>;
  readonly #pack: (message: PendingMessage) => PackedMessage;
  readonly #writes = new OneByOne();
  readonly #unstored = new TableStore<true>();
  /** A reload would lose a message: its files are too large for the disk, or there is no room. */
  readonly hasUnstored = derived(() => this.#unstored.size > 0);
  #store: OutboxStore | null = null;

  constructor(
    pending: TableStore<PendingMessage>,
    pack: (message: PendingMessage) => PackedMessage,
  ) {
    this.#pending = pending;
    this.#pack = pack;
  }

  /** Whether a reload would lose the message. */
  isUnstored(randomId: string): boolean {
    return this.#unstored.has(randomId);
  }

  /** What waits already is stored too. */
  attach(store: OutboxStore): void {
    this.#store = store;
    for (const randomId of this.#pending.keys()) void this.save(randomId, { withBlobs: true });
  }

  async loadAll(): Promise<PackedMessage[]> {
    return (await this.#store?.loadAll()) ?? [];
  }

  save(randomId: string, { withBlobs } = { withBlobs: false }): Promise<void> {
    return this.#write(randomId, "outbox: put failed", async (store) => {
      const message = this.#pending.get(randomId);
      // Delivered before its turn came: written now, it would be sent again at the next start.
      if (!message) return;
      const { media, behind } = this.#pack(message);
      const isStored = await store.put(message, media, { withBlobs, behind });
      if (isStored) this.#unstored.delKey(randomId);
    });
  }

  /** A new message. Until it lies on the disk, only this page has it. */
  async saveNew(randomId: string): Promise<void> {
    // Given by two tabs it may be sent by now.
    if (!this.#pending.has(randomId)) return;
    this.#unstored.setKey(randomId, true);
    await this.save(randomId, { withBlobs: true });
  }

  /** The page has no more to do with the message, whatever lies on the disk. */
  letGo(randomId: string): void {
    this.#unstored.delKey(randomId);
  }

  remove(randomId: string, fileCount: number): void {
    void this.#write(randomId, "outbox: del failed", (store) => store.del(randomId, fileCount));
  }

  /** Resolves when everything that was to be stored of the message is. */
  written(randomId: string): Promise<void> {
    return this.#writes.run(async () => {}, randomId);
  }

  /** A message that can't be stored is sent all the same. */
  async #write(
    randomId: string,
    warning: string,
    write: (store: OutboxStore) => Promise<void>,
  ): Promise<void> {
    const store = this.#store;
    if (!store) return;
    try {
      await this.#writes.run(() => write(store), randomId);
    } catch (error) {
      coreLog.warn(warning, { randomId }, error);
    }
  }
}
