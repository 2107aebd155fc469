/*
 * Reports one download to a telemetry operation and, if the file is large enough, to the list of
 * transfers. The size decides this once, at the start. The caller then passes byte counts to
 * `progress` and ends with `done` or `fail`.
 */
import { appTelemetry } from "@/telemetry/app-telemetry";
import type { TraceCarrier } from "@/telemetry/trace-carrier";
import { finishTransfer, LARGE_DOWNLOAD_BYTES, progressTransfer, startTransfer } from "./transfers";

export type DownloadTracker = {
  progress(bytes: number): void;
  done(): void;
  fail(error?: unknown): void;
};

/** Follows the download of a whole file; large ones are listed for the user. */
export function trackMediaDownload(
  fileId: string,
  fileName: string | undefined,
  total: number,
  parent: TraceCarrier,
): DownloadTracker {
  const operation = appTelemetry.operation("media.download", { fileId, total }, parent);
  const key = `${fileId}:download`;
  // A total of 0 is below the limit, so a download of unknown size stays unlisted.
  const isListed = total >= LARGE_DOWNLOAD_BYTES;
  let received = 0;
  if (isListed) startTransfer(key, { kind: "download", name: fileName, received, total });
  return {
    progress(bytes) {
      // After 100 bytes, a report of 100 or 80 is no progress for the operation.
      if (bytes > received) {
        received = bytes;
        operation.progress();
      }
      if (isListed) progressTransfer(key, bytes, total);
    },
    done() {
      operation.end();
      // Shows the full size even if the last report fell short of it.
      if (isListed) finishTransfer(key, "done", { received: total });
    },
    fail(error = new Error("Media download failed")) {
      operation.end(error);
      if (isListed) finishTransfer(key, "error");
    },
  };
}
