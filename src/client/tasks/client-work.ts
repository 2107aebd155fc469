import { appTelemetry } from "@/telemetry/app-telemetry";
import type { UlmeraClient } from "../current-client";
import { mirrorUploadsToTransfers } from "../files/mirror-uploads";
import { scheduleBlobCleanup } from "../files/page-blob-cache";
import { warmPendingPreviews } from "../files/pending-previews";
import { trackAnalyticsIdentity } from "./analytics-identity";

/** Runs while somebody is signed in; gives the function that ends it. What it remembers dies too. */
export type ClientWork = (client: UlmeraClient) => () => void;

/** The client's own. The app adds the work of its screens when it boots the client. */
export const clientWork: readonly ClientWork[] = [
  warmPendingPreviews,
  scheduleBlobCleanup,
  mirrorUploadsToTransfers,
  trackAnalyticsIdentity,
];

/** Work that fails costs only itself: the others start, and end, all the same. */
export function startClientWork(client: UlmeraClient, work: readonly ClientWork[]): () => void {
  const quietly = (run: () => void) => {
    try {
      run();
    } catch (error) {
      console.error(error);
      appTelemetry.capture(error, { handled: true, groupKey: "client.work" });
    }
  };
  const ends: (() => void)[] = [];
  for (const start of work) quietly(() => ends.push(start(client)));
  return () => {
    for (const end of ends) quietly(end);
  };
}
