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

/** The files of outgoing messages: those of one message go up in turn, several messages at once. */
export class AttachmentUploads {
  readonly #messages: PendingMessages;
  readonly #upload: UploadAttachment | undefined;
  readonly #onFileAdded: (randomId: string) => void;
  readonly #media = new Map<string, readonly PreparedMedia[]>();
  readonly #aborts = new Map<string, AbortController>();
  readonly #phases = new SingleFlight<SendMessageRequest | null>();

  /** `onFileAdded` is called when a message names one more of its files. */
  constructor(
    messages: PendingMessages,
    upload: UploadAttachment | undefined,
    onFileAdded: (randomId: string) => void,
  ) {
    this.#messages = messages;
    this.#upload = upload;
    this.#onFileAdded = onFileAdded;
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
    this.#aborts.get(randomId)?.abort();
  }

  stop(): void {
    for (const abort of this.#aborts.values()) abort.abort();
  }

  /** Starts with the files of the messages that come next. */
  warmUp(): void {
    if (this.#media.size === 0) return;
    const unsent = this.#messages.waiting().filter(({ randomId, attachments = [] }) => {
      return this.#media.has(randomId) && attachments.some(({ fileId }) => !fileId);
    });
    for (const { randomId } of unsent.slice(0, PARALLEL_UPLOADS)) {
      // Who sends the message meets the failure when its turn comes.
      this.requestOf(randomId).catch(() => {});
    }
  }

  /** The message's request with all its files; null when the message is gone meanwhile. */
  requestOf(randomId: string): Promise<SendMessageRequest | null> {
    return this.#phases.run(randomId, () => this.#uploadAll(randomId));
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
    this.#onFileAdded(randomId);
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
