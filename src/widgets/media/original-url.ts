import { useEffect, useState } from "react";
import { clientAtom, type UlmeraClient } from "@/client/current-client";
import { perClient } from "@/derived/per-client";
import { useValue } from "@/lib/store/hooks";

/** For so long an address is given out again: scrolling back asks the service for nothing. */
export const ORIGINAL_URL_TTL_MS = 5 * 60_000;

type KnownUrl = { readonly url: string; readonly atMs: number };

/** By file. */
const knownUrls = perClient(() => new Map<string, KnownUrl>());
/** By file: the user's own copies of what they have sent since the page was opened. */
const ownCopies = perClient(() => new Map<string, string>());

type MaybeClient = UlmeraClient | null;
type MaybeId = string | null | undefined;

/** Shows a video that the user sends from their own copy: it neither blinks nor loads. */
export function keepOwnCopy(fileId: string, url: string): void {
  const client = clientAtom.get();
  if (client) ownCopies(client).set(fileId, url);
}

export const ownCopyOf = (client: MaybeClient, fileId: MaybeId): string | null =>
  (client && fileId && ownCopies(client).get(fileId)) || null;

function freshUrl(client: MaybeClient, fileId: MaybeId): string | null {
  const known = client && fileId ? knownUrls(client).get(fileId) : undefined;
  if (known && Date.now() - known.atMs < ORIGINAL_URL_TTL_MS) return known.url;
  return ownCopyOf(client, fileId);
}

/**
 * An address that plays a video as it was uploaded, while it loads; null until there is one. Nothing
 * is asked for while `isWanted` is false, and what is known then stays.
 */
export function useOriginalMediaUrl(fileId: MaybeId, isWanted = true): string | null {
  const client = useValue(clientAtom);
  const [found, setFound] = useState(() => ({ fileId, url: freshUrl(client, fileId) }));
  useEffect(() => {
    if (!client || !fileId || !isWanted) return;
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
  }, [client, fileId, isWanted]);
  return found.fileId === fileId ? found.url : null;
}
