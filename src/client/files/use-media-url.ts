import { useEffect, useMemo, useState } from "react";
import { useRow, useValue } from "@/lib/store/hooks";
import { SyncPhase } from "@/wire/phases";
import { clientAtom, emptyTableAtom } from "../current-client";
import { localPreviewUrl, type MediaUrlOptions, mediaKey, resolveMediaUrl } from "./media-url";
import { blobCache } from "./page-blob-cache";

/** An address that shows the file: undefined while it is fetched, null when there is none. */
export function useMediaUrl(
  fileId: string | null | undefined,
  { kind = "preview", bucket = "media", originalFallback = true }: MediaUrlOptions = {},
): string | null | undefined {
  const client = useValue(clientAtom);
  // Variants are made after the upload: when some appear, what couldn't be had before may be there.
  const variants = useRow(client?.stores.files ?? emptyTableAtom, fileId)?.variants.length;
  // A new address shows the same picture: only whether there is one counts.
  const hasPreview = useRow(blobCache.localPreviews, fileId) !== undefined;
  const request = useMemo(() => {
    if (!client || !fileId) return null;
    const previewUrl = hasPreview ? localPreviewUrl(fileId) : null;
    const readyUrl = previewUrl ?? blobCache.peekUrl(bucket, mediaKey(fileId, kind));
    return { client, fileId, kind, bucket, originalFallback, variants, readyUrl };
  }, [client, fileId, kind, bucket, originalFallback, variants, hasPreview]);
  const [resolved, setResolved] = useState<{ request: object; url: string | null } | null>(null);

  useEffect(() => {
    if (!request || request.readyUrl) return;
    const { connection } = request.client.stores;
    let isCurrent = true;
    let isMissing = false;
    const load = async () => {
      isMissing = false;
      const url = await resolveMediaUrl(request.client, request.fileId, request);
      if (!isCurrent) return;
      isMissing = url === null;
      setResolved({ request, url });
    };
    void load();
    // What couldn't be fetched without a connection appears once there is one.
    const stopListening = connection.listen(() => {
      if (isMissing && connection.get().sync === SyncPhase.Live) void load();
    });
    return () => {
      isCurrent = false;
      stopListening();
    };
  }, [request]);

  if (!request) return null;
  return request.readyUrl ?? (resolved?.request === request ? resolved.url : undefined);
}
