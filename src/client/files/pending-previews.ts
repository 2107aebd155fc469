import type { UlmeraClient } from "../current-client";
import type { PendingMessage } from "../queue/pending-message";
import { isPlainMedia } from "./blob-cache";
import { mediaKey } from "./media-url";
import { blobCache } from "./page-blob-cache";

/** The picture of a message that was just sent must not blink: for so long its address stays. */
const STEADY_MS = 60_000;

/** Shows photos that the user sends from their own bytes, now and after a reload. */
export function warmPendingPreviews({ stores }: UlmeraClient): () => void {
  return stores.pendingMessages.subscribe((messages, randomId) => {
    const changed = randomId === undefined ? messages.values() : [messages.get(randomId)];
    for (const message of changed) if (message) warmPreviewsOf(message);
  });
}

function warmPreviewsOf({ attachments = [] }: PendingMessage): void {
  for (const { kind, fileId, localUrl } of attachments) {
    if (kind !== "photo" || !fileId || !localUrl || blobCache.localPreviews.has(fileId)) continue;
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
    const ownUrl = await blobCache.resolveUrl("media", mediaKey(fileId, "preview"), async () => {
      const blob = await (await fetch(localUrl)).blob();
      return isPlainMedia(blob) ? blob : null;
    });
    // The local address ends with the tab that made it, which may be another one.
    if (ownUrl) setTimeout(() => replace(ownUrl), STEADY_MS);
  } catch {
    replace(null); // That tab is gone already: the service's picture will do.
  }
}
