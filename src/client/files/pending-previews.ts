import type { TableStore } from "@/lib/store/table-store";
import type { UlmeraClient } from "../current-client";
import type { PendingMessage } from "../queue/pending-message";
import { isPlainMedia } from "./blob-cache";
import { endLocalAddress, isLocalAddress } from "./local-addresses";
import { mediaKey } from "./media-url";
import { blobCache } from "./page-blob-cache";

/** The picture of a message that was just sent must not blink: for so long its address stays. */
const STEADY_MS = 60_000;

/** By then whatever showed it has another picture. */
const FORGOTTEN_MS = 2 * STEADY_MS;

/**
 * Shows photos and videos that the user sends from their own bytes, photos also after a reload. Some
 * time after they were sent only those who show them still need their addresses.
 */
export function warmPendingPreviews({ stores }: UlmeraClient): () => void {
  const addresses = new Map<string, readonly string[]>();
  const follow = (randomId: string) => {
    const message = stores.pendingMessages.get(randomId);
    if (message) {
      const { attachments = [] } = message;
      addresses.set(
        randomId,
        attachments.flatMap(({ localUrl }) => localUrl ?? []),
      );
      warmPreviewsOf(message);
    } else if (addresses.has(randomId)) {
      setTimeout(() => forget(randomId), FORGOTTEN_MS);
    }
  };
  const forget = (randomId: string) => {
    // Another tab may have had it for a moment.
    if (stores.pendingMessages.has(randomId)) return;
    for (const url of addresses.get(randomId) ?? []) forgetAddress(url);
    addresses.delete(randomId);
  };
  return stores.pendingMessages.subscribe((messages, randomId) => {
    const changed = randomId === undefined ? [...messages.keys(), ...addresses.keys()] : [randomId];
    for (const id of new Set(changed)) follow(id);
  });
}

function forgetAddress(url: string): void {
  const forgetIn = (files: TableStore<string>) => {
    for (const [fileId, shown] of [...files.entries()]) if (shown === url) files.delKey(fileId);
  };
  forgetIn(blobCache.localPreviews);
  endLocalAddress(url, () => forgetIn(blobCache.localVideos));
}

function warmPreviewsOf({ attachments = [] }: PendingMessage): void {
  for (const { kind, fileId, localUrl } of attachments) {
    if (!fileId || !localUrl) continue;
    // That of another tab ends with it.
    if (kind === "video" && isLocalAddress(localUrl)) {
      blobCache.localVideos.setKey(fileId, localUrl);
    }
    if (kind !== "photo" || blobCache.localPreviews.has(fileId)) continue;
    blobCache.localPreviews.setKey(fileId, localUrl);
    void keepPreview(fileId, localUrl);
  }
}

async function keepPreview(fileId: string, localUrl: string): Promise<void> {
  const { localPreviews } = blobCache;
  const replace = (url: string | null) => {
    if (localPreviews.get(fileId) !== localUrl) return;
    if (url) localPreviews.setKey(fileId, url);
    else localPreviews.delKey(fileId);
  };
  try {
    const key = mediaKey(fileId, "preview");
    const ownUrl = await blobCache.resolveUrl("media", key, async (signal) => {
      const blob = await (await fetch(localUrl)).blob();
      if (!isPlainMedia(blob) || signal.aborted) return null;
      // Read back from the disk it needs no memory, however long it has an address.
      const isKept = await blobCache.put("media", key, blob).catch(() => false);
      return (isKept && (await blobCache.get("media", key))) || blob;
    });
    // The local address ends with the tab that made it, which may be another one.
    if (ownUrl) setTimeout(() => replace(ownUrl), STEADY_MS);
  } catch {
    replace(null); // That tab is gone already: the service's picture will do.
  }
}
