import { useEffect } from "react";
import { useRow } from "@/lib/store/hooks";
import { holdLocalAddress } from "./local-addresses";
import { blobCache } from "./page-blob-cache";

/** A video that the user has sent, from their own copy: it neither blinks nor loads. */
export function useOwnVideo(fileId: string | null | undefined): string | null {
  const url = useRow(blobCache.localVideos, fileId) ?? null;
  useEffect(() => (url ? holdLocalAddress(url) : undefined), [url]);
  return url;
}
