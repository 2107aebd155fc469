import { dayMs } from "@/lib/durations";
import { TableStore } from "@/lib/store/table-store";
import type { OperationTelemetry } from "@/telemetry/operations";

/** Faces are few and come back for weeks; all other media are many and soon forgotten. */
export type BlobBucket = "avatar" | "media";

export const AVATAR_MAX_AGE_MS = 30 * dayMs;
export const MEDIA_MAX_AGE_MS = 5 * dayMs;
/** Larger ones are shown, but not kept. */
export const BLOB_MAX_BYTES = 50 * 1024 * 1024;

const buckets: Record<BlobBucket, { cacheName: string; maxAgeMs: number }> = {
  avatar: { cacheName: "ulmera-blobs-avatars", maxAgeMs: AVATAR_MAX_AGE_MS },
  media: { cacheName: "ulmera-blobs-v2", maxAgeMs: MEDIA_MAX_AGE_MS },
};

const LAST_ACCESS = "X-Last-Access";

/** The browser's cache wants addresses. No server answers to these. */
export const blobRequestUrl = (bucket: BlobBucket, key: string): string =>
  `https://blobs.ulmera.invalid/${buckets[bucket].cacheName}/${encodeURIComponent(key)}`;

/** Absent on pages that aren't served securely. */
const isAvailable = (): boolean => "caches" in globalThis;

const openBucket = (bucket: BlobBucket): Promise<Cache> => caches.open(buckets[bucket].cacheName);

/** Pictures, films and sounds, but no XML: opened in a tab of its own, that runs as our page. */
export const isPlainMedia = ({ type }: Blob): boolean =>
  /^(image|video|audio)\//.test(type) && !type.includes("xml");

const withHarmlessType = (blob: Blob): Blob =>
  isPlainMedia(blob) ? blob : blob.slice(0, blob.size, "application/octet-stream");

/**
 * Keeps fetched files over reloads and gives them addresses that an image or a video can show. An
 * entry has one address, good until the user signs out. All that the page holds of a user's media is
 * in here, so that emptying it leaves nothing to the next one.
 */
export class BlobCache {
  /** By bucket and key. */
  readonly objectUrls = new Map<string, string>();
  /** By file and variant: addresses asked for, also those that are there already. */
  readonly mediaUrlPromises = new Map<string, Promise<string | null>>();
  /** By file: pictures that the user is sending. */
  readonly localPreviews = new TableStore<string>();
  /** By file: videos that the user has sent. Who shows one holds its address. */
  readonly localVideos = new TableStore<string>();
  readonly #telemetry: () => OperationTelemetry;
  #owner = new AbortController();

  constructor(telemetry: () => OperationTelemetry) {
    this.#telemetry = telemetry;
  }

  diagnostics() {
    return { objectUrls: this.objectUrls.size, available: isAvailable() };
  }

  get(bucket: BlobBucket, key: string): Promise<Blob | null> {
    return this.#telemetry().run("cache.blob.get", async (operation) => {
      if (!isAvailable()) return null;
      const response = await (await openBucket(bucket)).match(blobRequestUrl(bucket, key));
      operation.event("cache.blob.lookup", { bucket, hit: response !== undefined });
      return response ? response.blob() : null;
    });
  }

  /** False when the blob isn't kept. */
  put(bucket: BlobBucket, key: string, blob: Blob): Promise<boolean> {
    return this.#telemetry().run("cache.blob.put", async (operation) => {
      if (!isAvailable()) return false;
      const { size } = blob;
      if (size > BLOB_MAX_BYTES) {
        operation.event("cache.blob.skipped", { bucket, size, reason: "size" });
        return false;
      }
      await write(bucket, key, blob);
      return true;
    });
  }

  /** Entries are kept for so long after their last use. */
  touch(bucket: BlobBucket, key: string, blob: Blob): Promise<void> {
    return this.#telemetry().run("cache.blob.touch", () => write(bucket, key, blob));
  }

  delete(bucket: BlobBucket, key: string): Promise<void> {
    const url = this.peekUrl(bucket, key);
    if (url) URL.revokeObjectURL(url);
    this.objectUrls.delete(blobMemoKey(bucket, key));
    this.mediaUrlPromises.delete(key);
    return this.#telemetry().run("cache.blob.delete", async () => {
      if (isAvailable()) await (await openBucket(bucket)).delete(blobRequestUrl(bucket, key));
    });
  }

  /** The address, if the entry has one already. */
  peekUrl(bucket: BlobBucket, key: string): string | null {
    return this.objectUrls.get(blobMemoKey(bucket, key)) ?? null;
  }

  /** The address of an entry, which is fetched if it isn't kept. */
  async resolveUrl(
    bucket: BlobBucket,
    key: string,
    fetcher: (signal: AbortSignal) => Promise<Blob | null>,
  ): Promise<string | null> {
    const { signal } = this.#owner;
    const existing = await this.resolveExisting(bucket, key);
    if (existing || signal.aborted) return existing;
    const blob = await fetcher(signal);
    return blob && !signal.aborted ? this.store(bucket, key, blob) : null;
  }

  /** The address of an entry that is kept; never fetches. */
  async resolveExisting(bucket: BlobBucket, key: string): Promise<string | null> {
    const { signal } = this.#owner;
    const known = this.peekUrl(bucket, key);
    if (known) return known;
    // A cache that can't be read is as good as none.
    const blob = await this.get(bucket, key).catch(() => null);
    if (!blob || signal.aborted) return null;
    this.touch(bucket, key, blob).catch(() => {});
    return this.#urlOf(bucket, key, blob);
  }

  /** Keeps a blob and gives its address. */
  store(bucket: BlobBucket, key: string, blob: Blob): string {
    const known = this.peekUrl(bucket, key);
    if (known) return known;
    // Nobody waits for the disk; if it is full, the blob is shown all the same.
    this.put(bucket, key, blob).catch(() => {});
    return this.#urlOf(bucket, key, blob);
  }

  /** Drops what nobody has looked at for long. Addresses that were given out stay good. */
  cleanup(): Promise<void> {
    return this.#telemetry().run("cache.blob.cleanup", async () => {
      if (isAvailable()) await Promise.all([cleanBucket("media"), cleanBucket("avatar")]);
    });
  }

  /** What is still being fetched for this user will be neither kept nor shown. */
  clear(): Promise<void> {
    this.#owner.abort();
    this.#owner = new AbortController();
    const local = [...this.localPreviews.values(), ...this.localVideos.values()];
    for (const url of [...this.objectUrls.values(), ...local]) URL.revokeObjectURL(url);
    this.objectUrls.clear();
    this.mediaUrlPromises.clear();
    this.localPreviews.clear();
    this.localVideos.clear();
    return this.#telemetry().run("cache.blob.clear", async () => {
      if (!isAvailable()) return;
      await Promise.all(Object.values(buckets).map(({ cacheName }) => caches.delete(cacheName)));
    });
  }

  #urlOf(bucket: BlobBucket, key: string, blob: Blob): string {
    const memoKey = blobMemoKey(bucket, key);
    // Somebody else may have been faster.
    const url = this.objectUrls.get(memoKey) ?? URL.createObjectURL(withHarmlessType(blob));
    this.objectUrls.set(memoKey, url);
    return url;
  }
}

const blobMemoKey = (bucket: BlobBucket, key: string): string => `${bucket}:${key}`;

async function write(bucket: BlobBucket, key: string, blob: Blob): Promise<void> {
  const headers = { [LAST_ACCESS]: String(Date.now()) };
  const cache = await openBucket(bucket);
  await cache.put(blobRequestUrl(bucket, key), new Response(blob, { headers }));
}

async function cleanBucket(bucket: BlobBucket): Promise<void> {
  const cache = await openBucket(bucket);
  for (const request of await cache.keys()) {
    const response = await cache.match(request);
    const lastAccessMs = Number(response?.headers.get(LAST_ACCESS));
    const isFresh = Date.now() - lastAccessMs <= buckets[bucket].maxAgeMs;
    // An unreadable time is never fresh.
    if (!isFresh) await cache.delete(request);
  }
}
