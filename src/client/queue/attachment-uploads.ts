import type { FileRef } from "@proto/ulmera/v1/domain/media_pb";
import type { SendMessageRequest } from "@proto/ulmera/v1/rpc/timeline_pb";
import { SingleFlight } from "@/lib/single-flight";
import { uuidToString } from "@/schema/ids";
import type { TraceCarrier } from "@/telemetry/trace-carrier";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import { isPartUnsent } from "../errors/failure-meaning";
import type { PendingAttachment, PreparedMedia } from "./pending-message";
import type { PendingMessages } from "./pending-messages";

/** Brings a file to the service and answers how requests name it. */
export type UploadAttachment = (
  media: PreparedMedia,
  onProgress: (sentBytes: number, totalBytes: number) => void,
  signal: AbortSignal,
  trace: TraceCarrier,
) => Promise<FileRef>;

const PARALLEL_UPLOADS = 3;

export type UploadHandlers = {
  /** The message names one more of its files. */
  onFileAdded(randomId: string): void;
  /** All files of the message are with the service; with an error, they can't get there now. */
  onEnded(randomId: string, error?: unknown): void;
};

/** The files of outgoing messages: those of one message go up in turn, several messages at once. */
export class AttachmentUploads {
  readonly #messages: PendingMessages;
  readonly #upload: UploadAttachment | undefined;
  readonly #handlers: UploadHandlers;
  readonly #media = new Map<string, readonly PreparedMedia[]>();
  readonly #aborts = new Map<string, AbortController>();
  readonly #phases = new SingleFlight<SendMessageRequest | null>();
  /** They wait for `retryFailed`. */
  readonly #failed = new Set<string>();

  constructor(
    messages: PendingMessages,
    upload: UploadAttachment | undefined,
    handlers: UploadHandlers,
  ) {
    this.#messages = messages;
    this.#upload = upload;
    this.#handlers = handlers;
  }

  hold(randomId: string, media: readonly PreparedMedia[]): void {
    if (media.length > 0) this.#media.set(randomId, media);
  }

  mediaOf(randomId: string): readonly PreparedMedia[] {
    return this.#media.get(randomId) ?? [];
  }

  /** Also ends an upload that runs. */
  forget(randomId: string): void {
    this.#media.delete(randomId);
    this.#failed.delete(randomId);
    this.#aborts.get(randomId)?.abort();
  }

  stop(): void {
    for (const abort of this.#aborts.values()) abort.abort();
  }

  /** The service has all files of the message. */
  isDone(randomId: string): boolean {
    if (!this.#upload || !this.#media.has(randomId)) return true;
    const { attachments = [] } = this.#messages.rows.get(randomId) ?? {};
    return attachments.every(({ fileId }) => fileId);
  }

  /** Starts with the files of the messages that come next. In each timeline the first never waits. */
  warmUp(): void {
    if (this.#media.size === 0) return;
    const timelineIds = new Set<string>();
    for (const { randomId, timelineId } of this.#messages.waiting()) {
      if (this.isDone(randomId)) continue;
      const isFirst = !timelineIds.has(timelineId);
      timelineIds.add(timelineId);
      if (this.#aborts.has(randomId) || this.#failed.has(randomId)) continue;
      if (isFirst || this.#aborts.size < PARALLEL_UPLOADS) this.#start(randomId);
    }
  }

  /** `warmUp` leaves alone what has failed until this is called. */
  retryFailed(): void {
    this.#failed.clear();
  }

  /** The message's request with all its files; null when the message is gone meanwhile. */
  requestOf(randomId: string): Promise<SendMessageRequest | null> {
    return this.#phases.run(randomId, () => this.#uploadAll(randomId));
  }

  #start(randomId: string): void {
    const { onEnded } = this.#handlers;
    this.requestOf(randomId).then(
      () => onEnded(randomId),
      (error) => {
        if (this.#media.has(randomId)) this.#failed.add(randomId);
        onEnded(randomId, error);
      },
    );
  }

  async #uploadAll(randomId: string): Promise<SendMessageRequest | null> {
    const media = this.mediaOf(randomId);
    const upload = this.#upload;
    if (!upload || media.length === 0) return this.#messages.rows.get(randomId)?.request ?? null;
    const abort = new AbortController();
    this.#aborts.set(randomId, abort);
    try {
      for (const [index, item] of media.entries()) {
        const message = this.#messages.rows.get(randomId);
        if (!message) return null;
        if (message.attachments?.[index]?.fileId) continue;
        const onProgress = (sent: number, total: number) =>
          this.#changeAttachment(randomId, index, { progress: total > 0 ? sent / total : 0 });
        const uploading = upload(item, onProgress, abort.signal, message.trace);
        const file = await Promise.race([uploading, aborted(abort.signal)]).catch((error) =>
          failUpload(item.blob, error),
        );
        this.#addFile(randomId, index, file);
      }
    } finally {
      this.#aborts.delete(randomId);
    }
    return this.#messages.rows.get(randomId)?.request ?? null;
  }

  /** The request names the file from now on, also after a reload. */
  #addFile(randomId: string, index: number, file: FileRef): void {
    const request = this.#messages.rows.get(randomId)?.request;
    if (!request) return;
    this.#messages.change(randomId, { request: { ...request, files: [...request.files, file] } });
    const fileId = uuidToString(file.fileId) ?? undefined;
    this.#changeAttachment(randomId, index, { progress: 1, fileId });
    this.#handlers.onFileAdded(randomId);
  }

  #changeAttachment(randomId: string, index: number, change: Partial<PendingAttachment>): void {
    const attachments = this.#messages.rows.get(randomId)?.attachments;
    const attachment = attachments?.[index];
    if (!attachments || !attachment) return;
    const changed = attachments.with(index, { ...attachment, ...change });
    this.#messages.change(randomId, { attachments: changed });
  }
}

/** An upload ends only after its current part. Nobody waits for that, or uses what it brings. */
const aborted = (signal: AbortSignal): Promise<never> =>
  new Promise((_, reject) => {
    signal.addEventListener("abort", () => reject(new UlmeraError(-1, "upload aborted")));
  });

/** A file that was deleted meanwhile looks like a lost line, but no line will bring it back. */
async function failUpload(blob: Blob, cause: unknown): Promise<never> {
  const error = UlmeraError.from(cause);
  if (isPartUnsent(error) && !(await isReadable(blob))) {
    throw new UlmeraError(StatusCode.NotFound, "attachment can't be read", null, error);
  }
  throw error;
}

const isReadable = (blob: Blob): Promise<boolean> =>
  blob
    .slice(0, 1)
    .arrayBuffer()
    .then(
      () => true,
      () => false,
    );
