import { isRecord } from "@/lib/is-record";
import { parseJson } from "@/lib/parse-json";
import { deviceTexts } from "@/lib/store/kept-texts";
import { TableStore } from "@/lib/store/table-store";

/** A file on its way, or one that has arrived. */
export type Transfer = {
  kind: "download" | "save" | "upload";
  name?: string;
  /** Bytes. */
  received: number;
  /** 0 while it isn't known. */
  total: number;
  state: "active" | "done" | "error" | "canceled";
  startedAtMs: number;
  /** Where the desktop app has put the file. */
  savedPath?: string;
};

/** Smaller media come and go too fast to be listed. */
export const LARGE_DOWNLOAD_BYTES = 5 * 1024 * 1024;
export const TRANSFER_HISTORY_LIMIT = 50;

const historyKey = "ulmera:downloads-history";

export const saveTransferKey = (fileId: string): string => `${fileId}:save`;

/** Everything that the list of downloads shows. */
export const transfers = new TableStore<Transfer>(readHistory());

export function startTransfer(
  key: string,
  transfer: Pick<Transfer, "kind" | "name" | "received" | "total">,
): void {
  transfers.setKey(key, { ...transfer, state: "active", startedAtMs: Date.now() });
}

/** A total of 0 keeps the one that is known. */
export function progressTransfer(key: string, received: number, total: number): void {
  const transfer = transfers.get(key);
  if (transfer?.state !== "active") return;
  transfers.setKey(key, { ...transfer, received, total: total || transfer.total });
}

export function finishTransfer(
  key: string,
  state: Exclude<Transfer["state"], "active">,
  result: Partial<Pick<Transfer, "received" | "total" | "savedPath">> = {},
): void {
  const transfer = transfers.get(key);
  if (!transfer) return;
  transfers.setKey(key, { ...transfer, ...result, state });
  writeHistory();
}

export function removeTransfer(key: string): void {
  transfers.delKey(key);
  writeHistory();
}

export function clearFinishedTransfers(): void {
  for (const [key] of finished()) transfers.delKey(key);
  writeHistory();
}

/** The next user has no business with them, nor with what is still on its way. */
export function forgetTransfers(): void {
  transfers.clear();
  writeHistory();
}

/** The last part of the text's key that says what has happened to a file. */
export function transferDoneKey(kind: Transfer["kind"]): "upload" | "saved" | "downloaded" {
  if (kind === "upload") return "upload";
  return kind === "save" ? "saved" : "downloaded";
}

const finished = (): [string, Transfer][] =>
  [...transfers.entries()].filter(([, { state }]) => state !== "active");

function readHistory(): [string, Transfer][] {
  const stored = parseJson(deviceTexts.read(historyKey));
  const entries = isRecord(stored) ? Object.entries(stored) : [];
  return entries.filter((entry): entry is [string, Transfer] => isRecord(entry[1]));
}

function writeHistory(): void {
  const newest = finished()
    .sort(([, a], [, b]) => b.startedAtMs - a.startedAtMs)
    .slice(0, TRANSFER_HISTORY_LIMIT);
  deviceTexts.write(historyKey, JSON.stringify(Object.fromEntries(newest)));
}

// All tabs write the one history: a tab that didn't follow it would drop what the others have added.
globalThis.window?.addEventListener("storage", ({ key }) => {
  if (key !== historyKey && key !== null) return;
  for (const [finishedKey] of finished()) transfers.delKey(finishedKey);
  transfers.hydrate(readHistory().filter(([stored]) => !transfers.has(stored)));
});
