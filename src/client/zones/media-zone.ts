import type { MessageInitShape } from "@bufbuild/protobuf";
import { type MediaFile, SoundpackSchema } from "@proto/ulmera/v1/domain/media_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type {
  InitUploadRequestSchema,
  InitUploadResponse_Upload,
} from "@proto/ulmera/v1/rpc/media_pb";
import { doublingDelay } from "@/lib/back-off";
import { NIL_UUID, uuidFromString, uuidToString } from "@/schema/ids";
import type { OperationHandle, OperationTelemetry } from "@/telemetry/operations";
import type { RpcClients } from "@/wire/rpc-clients";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import { meaningOf } from "../errors/failure-meaning";
import type { World } from "../world/world";
import { absorbRecord } from "./answers";
import { type PutPart, uploadPart } from "./part-upload";
import { expectRecord, type RunOperation, zoneOperations } from "./zone-operation";

export type UploadInput = Pick<
  MessageInitShape<typeof InitUploadRequestSchema>,
  "image" | "video" | "audio" | "sha256"
> & { blob: Blob; mime: string; fileName: string };

export type UploadOptions = {
  /** The sent bytes only grow, and never beyond the total. */
  onProgress?: (sentBytes: number, totalBytes: number) => void;
  /** Takes effect before the next part. */
  signal?: AbortSignal;
};

type Report = (sentBytes: number) => void;

type UploadedPart = { partNumber: number; etag: string };

/** So often a part that failed is sent again, before the whole file has to be. */
const MOST_REPEATS = 3;
const FIRST_PAUSE_MS = 1000;
const LONGEST_PAUSE_MS = 4000;

/** Brings files to the service and finds them there; keeps packs of sounds. */
export class MediaZone {
  readonly #run: RunOperation;

  constructor(
    private readonly world: World,
    private readonly rpc: RpcClients["media"],
    private readonly putPart: PutPart = uploadPart,
    telemetry?: OperationTelemetry,
  ) {
    this.#run = zoneOperations("media", telemetry);
  }

  absorbFile(file: MediaFile | undefined): MediaFile {
    const stored = expectRecord(file, "media echo without file");
    this.world.storeFiles([stored]);
    return stored;
  }

  /** Sends a file in parts, one after the other. Whoever still wants it after a failure begins anew. */
  upload(input: UploadInput, { onProgress, signal }: UploadOptions = {}): Promise<MediaFile> {
    return this.#run("upload", async (options, operation) => {
      const { blob, ...description } = input;
      const report = risingReport(blob.size, onProgress);
      const request = { ...description, size: BigInt(blob.size) };
      const { outcome } = await this.rpc.initUpload(request, options);
      if (outcome.case === "existing") {
        report(blob.size);
        return this.absorbFile(outcome.value);
      }
      const upload = expectRecord(outcome.value, "init echo without upload");
      expectRecord(uuidToString(upload.uploadId), "upload without id");
      const { uploadId } = upload;
      try {
        const parts = await this.#putParts(blob, upload, operation, report, signal);
        return this.absorbFile((await this.rpc.completeUpload({ uploadId, parts }, options)).file);
      } catch (error) {
        // Only tidies up: nobody waits for it, and the first failure is the one that matters.
        this.rpc.abortUpload({ uploadId }, options).catch(() => {});
        throw error;
      }
    });
  }

  /** Where to load a file from: as it was uploaded ("original"), or as a "preview" or "thumb_m". */
  downloadUrl(fileId: string, kind = "original"): Promise<string> {
    return this.#run("downloadUrl", async (options) => {
      const accessToken = this.world.tables.files.get(fileId)?.accessToken;
      if (!accessToken?.length) {
        const message = `media: no access token for file ${fileId}`;
        throw new UlmeraError(StatusCode.PermissionDenied, message);
      }
      const request = { fileId: uuidFromString(fileId), kind, accessToken };
      return (await this.rpc.getDownloadURL(request, options)).url;
    });
  }

  /** Saves the whole pack, a new one without an id. Gives its id. */
  upsertSoundpack(pack: {
    packId?: string | null;
    title: string;
    sounds: readonly { fileId?: Uuid; label: string; accessToken?: Uint8Array }[];
  }): Promise<string> {
    return this.#run("upsertSoundpack", async (options) => {
      const { files, soundpacks } = this.world.tables;
      const request = {
        soundpackId: uuidFromString(pack.packId ?? NIL_UUID),
        title: pack.title,
        sounds: pack.sounds.map(({ fileId, label, accessToken }) => ({
          fileId,
          label,
          accessToken: files.get(uuidToString(fileId) ?? "")?.accessToken ?? accessToken,
        })),
      };
      const { soundpack } = await this.rpc.upsertSoundpack(request, options);
      const id = absorbRecord(soundpacks, SoundpackSchema, soundpack);
      return expectRecord(id, "soundpack echo without pack");
    });
  }

  deleteSoundpack(packId: string): Promise<void> {
    return this.#run("deleteSoundpack", async (options) => {
      await this.rpc.deleteSoundpack({ soundpackId: uuidFromString(packId) }, options);
      this.world.tables.soundpacks.delKey(packId);
    });
  }

  /** Null for no personal pack. */
  setMySoundpack(packId: string | null): Promise<void> {
    return this.#run("setMySoundpack", async (options) => {
      const soundpackId = uuidFromString(packId ?? NIL_UUID);
      await this.rpc.setMySoundpack({ soundpackId }, options);
      // The service answers with nothing, and what is saved next has to know whose pack it is.
      const selfId = this.world.selfId.get();
      const self = this.world.tables.users.get(selfId ?? "");
      if (selfId && self) this.world.tables.users.setKey(selfId, { ...self, soundpackId });
    });
  }

  async #putParts(
    blob: Blob,
    { uploadId, partSize }: InitUploadResponse_Upload,
    operation: OperationHandle,
    report: Report,
    signal: AbortSignal | undefined,
  ): Promise<UploadedPart[]> {
    const parts: UploadedPart[] = [];
    for (let offset = 0; offset < blob.size; offset += partSize) {
      // The code of a refusal, so that nobody tries it again for ever.
      if (partSize <= 0) throw new UlmeraError(StatusCode.Internal, "upload without part size");
      const partNumber = parts.length + 1;
      const part = blob.slice(offset, offset + partSize);
      const reportPart: Report = (sentBytes) => report(offset + sentBytes);
      const put = () => this.#putPart(part, { uploadId, partNumber }, operation, reportPart);
      parts.push({ partNumber, etag: await repeated(put, signal) });
      reportPart(part.size);
    }
    return parts;
  }

  /** Answers the part's tag. Each try has an address of its own: old ones stop working. */
  async #putPart(
    part: Blob,
    request: { uploadId: Uuid | undefined; partNumber: number },
    operation: OperationHandle,
    report: Report,
  ): Promise<string> {
    const { url } = await this.rpc.getUploadPartURL(request, operation.options());
    const about = {
      number: request.partNumber,
      bytes: part.size,
      uploadId: uuidToString(request.uploadId) ?? "",
    };
    const etag = await operation.run(() =>
      this.#run("upload.part", async (_, partOperation) => {
        partOperation.event("media.upload.part.started", about);
        return this.putPart(url, part, (sentBytes) => {
          partOperation.progress();
          report(sentBytes);
        });
      }),
    );
    operation.event("media.upload.part.completed", about);
    return etag;
  }
}

/** The code of uploads that were ended on this side. */
const UPLOAD_ABORTED = -1;

/** Does the work again after a failure that may pass. */
async function repeated<Result>(work: () => Promise<Result>, signal?: AbortSignal) {
  for (let failures = 0; ; failures++) {
    if (signal?.aborted) throw new UlmeraError(UPLOAD_ABORTED, "upload aborted");
    try {
      return await work();
    } catch (error) {
      if (failures === MOST_REPEATS || meaningOf(UlmeraError.from(error)) === "refused")
        throw error;
    }
    const delayMs = doublingDelay(failures, FIRST_PAUSE_MS, LONGEST_PAUSE_MS);
    await new Promise((resolve) => setTimeout(resolve, delayMs));
  }
}

function risingReport(totalBytes: number, onProgress: UploadOptions["onProgress"]): Report {
  let reportedBytes = 0;
  return (sentBytes) => {
    const bytes = Math.min(sentBytes, totalBytes);
    if (bytes <= reportedBytes) return;
    reportedBytes = bytes;
    onProgress?.(bytes, totalBytes);
  };
}
