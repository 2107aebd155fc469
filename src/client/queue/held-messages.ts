import {
  AttachmentUploads,
  type UploadAttachment,
  type UploadHandlers,
} from "./attachment-uploads";
import { Outbox } from "./outbox";
import type { PackedMessage, PendingMessage, PreparedMedia } from "./pending-message";
import { PendingMessages } from "./pending-messages";

/** The outgoing messages of this tab, with their files, on screen and on the disk. */
export class HeldMessages {
  readonly shown = new PendingMessages();
  readonly uploads: AttachmentUploads;
  readonly outbox: Outbox;
  /** Every message that was ever here. What comes from elsewhere may be sent or cancelled by then. */
  readonly #knownIds = new Set<string>();
  /** By random id: the timelines of messages that another tab still has to give, if it can. */
  readonly #awaited = new Map<string, string>();
  /** By random id: what another tab sends and no disk has. That tab may go before it is done. */
  readonly #lent = new Map<string, PackedMessage>();
  #lastQueuedAtMs = 0;

  constructor(upload: UploadAttachment | undefined, onUploadEnded: UploadHandlers["onEnded"]) {
    this.uploads = new AttachmentUploads(this.shown, upload, {
      onFileAdded: (randomId) => void this.outbox.save(randomId),
      onEnded: onUploadEnded,
    });
    this.outbox = new Outbox(this.shown.rows, (message) => this.pack(message));
  }

  /** The place in the queue of a message that is written now, whatever the clock did meanwhile. */
  nextPlace(nowMs: number): number {
    return Math.max(nowMs, this.#lastQueuedAtMs + 1);
  }

  add(message: PendingMessage, media: readonly PreparedMedia[]): void {
    this.#knownIds.add(message.randomId);
    this.#awaited.delete(message.randomId);
    this.#lent.delete(message.randomId);
    this.#lastQueuedAtMs = Math.max(this.#lastQueuedAtMs, message.queuedAtMs);
    this.uploads.hold(message.randomId, media);
    this.shown.add(message);
  }

  pack(message: PendingMessage): PackedMessage {
    const media = this.uploads.mediaOf(message.randomId);
    return { message, media, behind: this.#unstoredBefore(message) };
  }

  /** From the outbox or another tab. Answers how many are new here, and which older ones they follow. */
  addPacked(packed: readonly PackedMessage[]): { added: number; awaited: readonly string[] } {
    const added = packed.filter(({ message }) => !this.isKnown(message.randomId));
    for (const { message, media } of added) this.add(message, media);
    const awaited = added.flatMap(({ message, behind }) => {
      const unknown = behind.filter((randomId) => !this.#knownIds.has(randomId));
      for (const randomId of unknown) this.#awaited.set(randomId, message.timelineId);
      return unknown;
    });
    return { added: added.length, awaited };
  }

  /** False for a message that never came here, and for one that another tab has now. */
  isKnown(randomId: string): boolean {
    return this.#knownIds.has(randomId);
  }

  /** Where nothing can go before an older message has come from another tab. */
  get awaitingTimelines(): Iterable<string> {
    return this.#awaited.values();
  }

  /** The tab that had them may be gone, and they with it. */
  stopAwaiting(randomIds: readonly string[]): void {
    for (const randomId of randomIds) this.#awaited.delete(randomId);
  }

  /** Nobody has to send it any more. */
  drop(randomId: string): void {
    this.#knownIds.add(randomId);
    this.#lent.delete(randomId);
    if (!this.shown.rows.has(randomId)) return;
    this.forgetStored(randomId);
    this.#release(randomId);
  }

  /** The message stays on screen, and won't be there after a reload. */
  forgetStored(randomId: string): void {
    this.outbox.remove(randomId, this.uploads.mediaOf(randomId).length);
    this.outbox.letGo(randomId);
  }

  /**
   * Another tab has it, and this one may get it back. True for a message that is only lent: no disk has
   * it, so it stays here unseen until it is dropped or taken back.
   */
  giveAway(randomId: string): boolean {
    const message = this.shown.rows.get(randomId);
    if (!message) return false;
    const isLent = this.outbox.isUnstored(randomId);
    if (isLent) this.#lent.set(randomId, this.pack(message));
    this.#release(randomId);
    this.#knownIds.delete(randomId);
    return isLent;
  }

  /** The tab that had them may be gone. */
  takeBack(randomIds: Iterable<string> = this.#lent.keys()): void {
    for (const randomId of [...randomIds]) {
      const lent = this.#lent.get(randomId);
      if (!lent) continue;
      this.add(lent.message, lent.media);
      void this.outbox.saveNew(randomId);
    }
  }

  /** Texts reach the disk in their order. Files take their time, and the largest never get there. */
  #unstoredBefore({ timelineId, queuedAtMs }: PendingMessage): string[] {
    const unstored = [...this.shown.rows.values()].filter(
      ({ randomId }) =>
        this.outbox.isUnstored(randomId) && this.uploads.mediaOf(randomId).length > 0,
    );
    return [...unstored, ...Array.from(this.#lent.values(), ({ message }) => message)]
      .filter((other) => other.timelineId === timelineId && other.queuedAtMs < queuedAtMs)
      .map(({ randomId }) => randomId);
  }

  #release(randomId: string): void {
    this.shown.remove(randomId);
    this.uploads.forget(randomId);
    this.outbox.letGo(randomId);
  }
}
