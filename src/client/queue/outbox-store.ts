import { fromBinary, toBinary } from "@bufbuild/protobuf";
import { SendMessageRequestSchema } from "@proto/ulmera/v1/rpc/timeline_pb";
import { coreLog } from "@/wire/core-logger";
import { PendingState } from "@/wire/phases";
import { jsonCodec } from "../cache/codecs";
import type { StorageTable } from "../cache/storage";
import { localAddress } from "../files/local-addresses";
import type {
  PackedMessage,
  PendingAttachment,
  PendingMessage,
  PreparedMedia,
} from "./pending-message";

const MAX_BLOB_BYTES = 32 * 1024 * 1024;

type OutboxRecord = {
  requestBytes: Uint8Array;
  entry: Omit<PendingMessage, "request" | "error" | "state">;
  /** Their files lie in a table of their own. */
  payloads?: Omit<PreparedMedia, "blob" | "localUrl">[];
  behind?: readonly string[];
};

export type OutboxStore = ReturnType<typeof createOutboxStore>;

const codec = jsonCodec<OutboxRecord>();
const blobKey = (randomId: string, index: number) => `${randomId}:${index}`;

/** Keeps outgoing messages with their attachments, so that they are sent even after a reload. */
export function createOutboxStore(
  records: StorageTable<Uint8Array>,
  blobs: StorageTable<Blob>,
  { maxBlobBytes = MAX_BLOB_BYTES } = {},
) {
  /** Without the number of files they are looked for. */
  async function del(randomId: string, fileCount?: number): Promise<void> {
    // The record first: whatever fails afterwards, the message won't be sent again.
    await records.del(randomId);
    const stored = new Map<string, null>();
    const hasNext = async (key: string) =>
      fileCount === undefined ? (await blobs.get(key)) !== null : stored.size < fileCount;
    for (let key = blobKey(randomId, 0); await hasNext(key); key = blobKey(randomId, stored.size)) {
      stored.set(key, null);
    }
    if (stored.size > 0) await blobs.write(stored);
  }

  async function load(bytes: Uint8Array): Promise<PackedMessage> {
    const { requestBytes, entry, payloads = [], behind = [] } = codec.decode(bytes);
    const loading = payloads.map(async (payload, index) => {
      const key = blobKey(entry.randomId, index);
      const blob = await blobs.get(key);
      if (!blob) throw new Error(`outbox: blob missing for ${key}`);
      return { ...payload, blob };
    });
    const media = await Promise.all(loading);
    // The addresses of the page before are gone with it.
    const localUrlOf = ({ kind }: PendingAttachment, index: number) => {
      const blob = kind === "photo" || kind === "video" ? media[index]?.blob : undefined;
      return blob && localAddress(blob);
    };
    const message = {
      ...entry,
      attachments: entry.attachments?.map((attachment, index) => ({
        ...attachment,
        localUrl: localUrlOf(attachment, index),
      })),
      request: fromBinary(SendMessageRequestSchema, requestBytes),
      state: PendingState.Pending,
      error: null,
    };
    return { message, media, behind };
  }

  return {
    del,

    /**
     * Files are written once; later changes of the message leave them as they are. False for a message
     * that is too large to lie here.
     */
    async put(
      message: PendingMessage,
      media: readonly PreparedMedia[],
      { withBlobs, behind = [] }: { withBlobs: boolean; behind?: readonly string[] },
    ): Promise<boolean> {
      const { request, error: _, state: __, ...entry } = message;
      if (media.some(({ blob }) => blob.size > maxBlobBytes)) {
        const { randomId } = message;
        coreLog.warn("outbox: attachment over persist limit, ghost is session-only", { randomId });
        await del(randomId);
        return false;
      }
      if (withBlobs && media.length > 0) {
        const { randomId } = message;
        await blobs.write(
          new Map(media.map(({ blob }, index) => [blobKey(randomId, index), blob] as const)),
        );
      }
      const payloads = media.map(({ blob: _, localUrl: __, ...payload }) => payload);
      const requestBytes = toBinary(SendMessageRequestSchema, request);
      const record = {
        requestBytes,
        entry,
        ...(payloads.length > 0 && { payloads }),
        ...(behind.length > 0 && { behind }),
      };
      await records.set(message.randomId, codec.encode(record));
      return true;
    },

    /** The oldest first. What can't be read is dropped. */
    async loadAll(): Promise<PackedMessage[]> {
      const stored: PackedMessage[] = [];
      for (const [randomId, bytes] of Object.entries(await records.getAll())) {
        try {
          stored.push(await load(bytes));
        } catch (error) {
          coreLog.warn("outbox: corrupt record dropped", { randomId }, error);
          await del(randomId).catch(() => {});
        }
      }
      return stored.sort((a, b) => a.message.queuedAtMs - b.message.queuedAtMs);
    },
  };
}
