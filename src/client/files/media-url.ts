/*
 * Turns a file id and a variant into an address that the page can show. A request looks for a held
 * promise first; without one the blob cache gets a loader that fetches the bytes, and the promise
 * is held for whoever asks next. A failure ends as null instead of a rejection, and a null isn't
 * held for long. Originals also report to a download tracker while they are read, other variants
 * only to their telemetry operation.
 */
import { appTelemetry } from "@/telemetry/app-telemetry";
import type { OperationHandle } from "@/telemetry/operations";
import { StatusCode } from "@/wire/status-error";
import type { UlmeraClient } from "../current-client";
import type { BlobBucket } from "./blob-cache";
import { contentLength, readWithProgress } from "./byte-counting";
import { type FileKind, fetchFile } from "./download";
import { blobCache } from "./page-blob-cache";
import { trackMediaDownload } from "./track-media-download";

export type MediaUrlOptions = {
  /** The variant of the file. */
  kind?: FileKind;
  bucket?: BlobBucket;
  /** Take the original when the variant can't be had. */
  originalFallback?: boolean;
};

export const mediaKey = (fileId: string, kind: FileKind): string => `${fileId}:${kind}`;

/** The address of a picture that the user sends or has just sent. */
export const localPreviewUrl = (fileId: string): string | undefined =>
  blobCache.localPreviews.get(fileId);

/** An address that shows the file, or null. Whoever asks for the same variant shares one fetch. */
export function resolveMediaUrl(
  client: UlmeraClient,
  fileId: string,
  { kind = "preview", bucket = "media", originalFallback = true }: MediaUrlOptions = {},
): Promise<string | null> {
  const { mediaUrlPromises } = blobCache;
  // Bucket and fallback aren't part of the key: the first caller's choice counts for those who
  // share its promise.
  const key = mediaKey(fileId, kind);
  const known = mediaUrlPromises.get(key);
  if (known) return known;
  const resolved = blobCache
    .resolveUrl(bucket, key, async (signal) => {
      const fetchVariant = (variant: FileKind) => fetchMedia(client, fileId, variant, signal);
      if (kind === "original" || !originalFallback) return fetchVariant(kind);
      // A missing variant (null) and a failed one (a rejection) both lead to the original. After
      // an abort the second fetch rejects at once, before it sends a request.
      return (await fetchVariant(kind).catch(() => null)) ?? fetchVariant("original");
    })
    .catch(() => null);
  mediaUrlPromises.set(key, resolved);
  // The comparison keeps a late null from removing a newer promise under the same key.
  void resolved.then((url) => {
    // The next one who asks tries again.
    if (url === null && mediaUrlPromises.get(key) === resolved) mediaUrlPromises.delete(key);
  });
  return resolved;
}

/** Null when the service has no such variant. */
async function fetchMedia(
  client: UlmeraClient,
  fileId: string,
  kind: FileKind,
  signal: AbortSignal,
): Promise<Blob | null> {
  signal.throwIfAborted();
  const operation = appTelemetry.operation("media.fetch", { fileId, variant: kind });
  try {
    const response = await fetchFile(client, fileId, kind, operation, signal);
    if (!response.ok) {
      const { status } = response;
      operation.event("media.fetch.rejected", { status });
      // A 503 ends the operation with an error, a 403 or 404 with a plain NotFound; the caller
      // gets null for each.
      const isBroken = status >= 500;
      operation.end(
        isBroken ? new Error(`Media fetch failed: HTTP ${status}`) : { code: StatusCode.NotFound },
      );
      return null;
    }
    // The await matters: with a bare return the finally would run before the body is read, and a
    // broken stream would pass by the catch.
    if (kind === "original") return await readOriginal(client, fileId, response, operation);
    return await readWithProgress(response, () => operation.progress());
  } catch (error) {
    operation.end(error);
    throw error;
  } finally {
    operation.end();
  }
}

async function readOriginal(
  { stores }: UlmeraClient,
  fileId: string,
  response: Response,
  { context }: OperationHandle,
): Promise<Blob> {
  const name = stores.files.get(fileId)?.fileName;
  const tracker = trackMediaDownload(fileId, name, contentLength(response), context);
  try {
    const blob = await readWithProgress(response, tracker.progress);
    tracker.done();
    return blob;
  } catch (error) {
    tracker.fail(error);
    throw error;
  }
}
