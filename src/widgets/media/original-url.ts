import { useEffect, useState } from "react";
import { clientAtom, type UlmeraClient } from "@/client/current-client";
import { useOwnVideo } from "@/client/files/use-own-video";
import { perClient } from "@/derived/per-client";
import { minuteMs } from "@/lib/durations";
import { useValue } from "@/lib/store/hooks";

/** For so long an address is given out again: scrolling back asks the service for nothing. */
export const ORIGINAL_URL_TTL_MS = 5 * minuteMs;

type KnownUrl = { readonly url: string; readonly atMs: number };

/** By file. */
const knownUrls = perClient(() => new Map<string, KnownUrl>());

type MaybeClient = UlmeraClient | null;
type MaybeId = string | null | undefined;

function freshUrl(client: MaybeClient, fileId: MaybeId): string | null {
  const known = client && fileId ? knownUrls(client).get(fileId) : undefined;
  return known && Date.now() - known.atMs < ORIGINAL_URL_TTL_MS ? known.url : null;
}

/**
 * An address that plays a video as it was uploaded, while it loads; null until there is one. Nothing
 * is asked for while `isWanted` is false, and what is known then stays.
 */
export function useOriginalMediaUrl(fileId: MaybeId, isWanted = true): string | null {
  const client = useValue(clientAtom);
  const ownUrl = useOwnVideo(fileId);
  const [found, setFound] = useState(() => ({ fileId, url: freshUrl(client, fileId) }));
  useEffect(() => {
    if (!client || !fileId || !isWanted || ownUrl) return;
    const url = freshUrl(client, fileId);
    if (url) {
      setFound({ fileId, url });
      return;
    }
    let isCurrent = true;
    client.media.downloadUrl(fileId).then(
      (fresh) => {
        knownUrls(client).set(fileId, { url: fresh, atMs: Date.now() });
        if (isCurrent) setFound({ fileId, url: fresh });
      },
      () => {}, // The still picture stays, and the next look tries again.
    );
    return () => {
      isCurrent = false;
    };
  }, [client, fileId, isWanted, ownUrl]);
  return ownUrl ?? (found.fileId === fileId ? found.url : null);
}
