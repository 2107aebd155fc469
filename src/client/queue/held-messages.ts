import {
  AttachmentUploads,
  type UploadAttachment,
  type UploadHandlers,
} from "./attachment-uploads";
import { Outbox } from "./outbox";
import type { StoredMessage } from "./outbox-store";
import type { PendingMessage, PreparedMedia } from "./pending-message";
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
  #lastQueuedAtMs = 0;

  constructor(upload: UploadAttachment | undefined, onUploadEnded: UploadHandlers["onEnded"]) {
    this.uploads = new AttachmentUploads(this.shown, upload, {
      onFileAdded: (randomId) => void this.outbox.save(randomId),
      onEnded: onUploadEnded,
    });
    this.outbox = new Outbox(this.shown.rows, (randomId) => this.uploads.mediaOf(randomId));
  }

  /** The place in the queue of a message that is written now, whatever the clock did meanwhile. */
  nextPlace(nowMs: number): number {
    return Math.max(nowMs, this.#lastQueuedAtMs + 1);
  }

  add(message: PendingMessage, media: readonly PreparedMedia[]): void {
    this.#knownIds.add(message.randomId);
    this.#awaited.delete(message.randomId);
    this.#lastQueuedAtMs = Math.max(this.#lastQueuedAtMs, message.queuedAtMs);
    this.uploads.hold(message.randomId, media);
    this.shown.add(message);
  }

  /** From the outbox or another tab; false for one that was here already. */
  addUnknown(message: PendingMessage, media: readonly PreparedMedia[]): boolean {
    const isUnknown = !this.#knownIds.has(message.randomId);
    if (isUnknown) this.add(message, media);
    return isUnknown;
  }

  /** Answers how many are new here, and which older ones they have to wait for. */
  addStored(stored: readonly StoredMessage[]): { added: number; awaited: readonly string[] } {
    const added = stored.filter(({ message, media }) => this.addUnknown(message, media));
    const awaited = added.flatMap(({ message, behind }) => {
      const unknown = behind.filter((randomId) => !this.#knownIds.has(randomId));
      for (const randomId of unknown) this.#awaited.set(randomId, message.timelineId);
      return unknown;
    });
    return { added: added.length, awaited };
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
    if (!this.shown.rows.has(randomId)) return;
    this.forgetStored(randomId);
    this.#release(randomId);
  }

  /** The message stays on screen, and won't be there after a reload. */
  forgetStored(randomId: string): void {
    this.outbox.remove(randomId, this.uploads.mediaOf(randomId).length);
    this.outbox.letGo(randomId);
  }

  /** Another tab has it, and this one may get it back. */
  giveAway(randomId: string): void {
    if (!this.shown.rows.has(randomId)) return;
    this.#release(randomId);
    this.#knownIds.delete(randomId);
  }

  #release(randomId: string): void {
    this.shown.remove(randomId);
    this.uploads.forget(randomId);
    this.outbox.letGo(randomId);
  }
}
