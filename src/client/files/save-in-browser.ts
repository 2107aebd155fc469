/*
 * Saves a file from within a browser, either as a stream into the file that the user picked or,
 * without a picker, as a blob behind a download link. The bytes come from the page's cache if it
 * has the original, else from the service. Each save has an abort controller under its transfer
 * key, from before the picker opens until everything is over, and reports its progress to both
 * telemetry and the list of transfers.
 */
import { appTelemetry } from "@/telemetry/app-telemetry";
import type { OperationHandle } from "@/telemetry/operations";
import { pageLog } from "@/telemetry/page-log";
import { ulmera } from "../current-client";
import { contentLength, countBytes, readWithProgress } from "./byte-counting";
import { fetchFile } from "./download";
import { mediaKey } from "./media-url";
import { blobCache } from "./page-blob-cache";
import { anchorDownload, pickSaveTarget } from "./save-target";
import { finishTransfer, progressTransfer, startTransfer } from "./transfers";

/** By transfer. */
const running = new Map<string, AbortController>();

export const isWebSaveRunning = (key: string): boolean => running.has(key);

export const cancelWebSave = (key: string): void => running.get(key)?.abort();

export async function saveFileWeb(fileId: string, fileName: string, key: string): Promise<void> {
  const abort = new AbortController();
  // Entered before the picker opens, so that a second click meanwhile finds this save running.
  running.set(key, abort);
  try {
    // First of all: browsers open the picker only as the direct answer to a click.
    const target = await pickSaveTarget(fileName);
    // Without a target nothing is fetched and no transfer is listed.
    if (target) await saveTo(target, { fileId, fileName, key, signal: abort.signal });
  } finally {
    // The transfer has its final state by now: whoever sees the save as not running can read the
    // outcome.
    running.delete(key);
  }
}

type Save = { fileId: string; fileName: string; key: string; signal: AbortSignal };

async function saveTo(
  target: FileSystemWritableFileStream | "no-picker",
  { fileId, fileName, key, signal }: Save,
): Promise<void> {
  const operation = appTelemetry.operation("media.save", { fileId, platform: "web" });
  startTransfer(key, { kind: "save", name: fileName, received: 0, total: 0 });
  let received = 0;
  try {
    const response = await findFile(fileId, operation, signal);
    if (!response.ok || !response.body) throw new Error(`download ${response.status}`);
    const total = contentLength(response);
    const onBytes = (bytes: number) => {
      received = bytes;
      operation.progress();
      progressTransfer(key, received, total);
    };
    // Without a picker the whole file is held in memory first. The pipe below writes piece by
    // piece instead, and closes the target when the source ends.
    if (target === "no-picker") anchorDownload(await readWithProgress(response, onBytes), fileName);
    else await response.body.pipeThrough(countBytes(onBytes)).pipeTo(target, { signal });
    // If the total is 0, what has arrived stands in for it, so a finished entry shows 7 of 7 and
    // not 7 of 0.
    finishTransfer(key, "done", { received, total: total || received });
    operation.end();
  } catch (error) {
    // A failed stream has given up the file already; this is for what failed before.
    if (target !== "no-picker") await target.abort().catch(() => {});
    // The signal decides and not the kind of error, since an abort can surface from the fetch as
    // well as from the pipe.
    if (signal.aborted) {
      operation.end(new DOMException("Download cancelled", "AbortError"));
      finishTransfer(key, "canceled");
    } else {
      operation.end(error);
      pageLog("web", "error", "[downloads] save failed", { error: String(error), fileId });
      finishTransfer(key, "error");
    }
  }
}

/** The file as the page has it, else from the service. */
async function findFile(
  fileId: string,
  operation: OperationHandle,
  signal: AbortSignal,
): Promise<Response> {
  // A cache that can't be read counts as a miss.
  const kept = await blobCache.get("media", mediaKey(fileId, "original")).catch(() => null);
  // A Response made from a blob sets no length by itself; saveTo needs it for the total.
  if (kept) return new Response(kept, { headers: { "content-length": String(kept.size) } });
  return fetchFile(ulmera(), fileId, "original", operation, signal);
}
