import { iamClient } from "@/identity/identity";
import { appTelemetry } from "@/telemetry/app-telemetry";
import { OperationTelemetry } from "@/telemetry/operations";
import { SyncPhase } from "@/wire/phases";
import type { UlmeraClient } from "../current-client";
import { BlobCache } from "./blob-cache";

/** The page's one cache of fetched media. */
export const blobCache = new BlobCache(() => new OperationTelemetry(appTelemetry.headless()));

appTelemetry.state("cache.blobs", () => blobCache.diagnostics());

let ownerId: string | undefined;
iamClient.auth.onAuthStateChange((event, session) => {
  const userId = session?.user.id;
  // A tab that slept hears only of the next user, not that the one before has left.
  const isReplaced = ownerId !== undefined && ownerId !== userId;
  ownerId = userId;
  if (event === "SIGNED_OUT" || isReplaced) blobCache.clear().catch(() => {});
});

const CLEANUP_DELAY_MS = 5000;

/** Drops old media once, when the start is over. */
export function scheduleBlobCleanup({ stores }: UlmeraClient): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const stopListening = stores.syncPhase.listen(() => {
    if (stores.syncPhase.get() !== SyncPhase.Live) return;
    stopListening();
    timer = setTimeout(() => blobCache.cleanup().catch(() => {}), CLEANUP_DELAY_MS);
  });
  return () => {
    stopListening();
    clearTimeout(timer);
  };
}
