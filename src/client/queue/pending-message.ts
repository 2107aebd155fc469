import type { SendMessageRequest } from "@proto/ulmera/v1/rpc/timeline_pb";
import type { TraceCarrier } from "@/telemetry/trace-carrier";
import type { PendingState } from "@/wire/phases";
import type { UlmeraError } from "@/wire/ulmera-error";

export type AttachmentKind = "photo" | "video" | "audio" | "file";

/** A file that the user attached, with what is known of it before the service has it. */
export type PreparedMedia = {
  blob: Blob;
  /** Without parameters. */
  mime: string;
  fileName: string;
  sha256?: Uint8Array;
  kind: AttachmentKind;
  image?: { width: number; height: number };
  video?: { durationSeconds: number; nosound: boolean };
  audio?: { durationSeconds: number; isVoice: boolean };
  /** An object URL that shows the file; good only in the page that made it. */
  localUrl?: string;
};

/** What the message list shows of an attachment while it is sent. */
export type PendingAttachment = {
  name: string;
  mime: string;
  size: number;
  kind: AttachmentKind;
  localUrl?: string;
  width?: number;
  height?: number;
  /** From 0 to 1. */
  progress: number;
  /** Once the service has the file. */
  fileId?: string;
};

/** A message on its way: pending until the service takes it, or rejected. */
export type PendingMessage = {
  /** Of the action that sent it. */
  trace: TraceCarrier;
  randomId: string;
  timelineId: string;
  state: PendingState;
  /** Why it was rejected. */
  error: UlmeraError | null;
  /** How often it was, also by earlier pages: the user hears of the first time. */
  refusals?: number;
  /** The place in the queue: no two messages share one. */
  queuedAtMs: number;
  /** The service sends it then. */
  scheduleAtMs?: number;
  request: SendMessageRequest;
  attachments?: readonly PendingAttachment[];
};

/** A message as it leaves this page, for the disk or for another tab. */
export type PackedMessage = {
  message: PendingMessage;
  media: readonly PreparedMedia[];
  /** The random ids of older messages that lie on no disk: this one may get there without them. */
  behind: readonly string[];
};
