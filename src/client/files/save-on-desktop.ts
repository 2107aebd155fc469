import type { HostNews, SaveState } from "@/lib/desktop-channels";
import { once } from "@/lib/once";
import { appTelemetry } from "@/telemetry/app-telemetry";
import { invokeDesktop } from "@/telemetry/invoke-desktop";
import type { OperationHandle } from "@/telemetry/operations";
import { pageLog } from "@/telemetry/page-log";
import { type UlmeraClient, ulmera, ulmeraOrNull } from "../current-client";
import { downloadAddress } from "./download";
import { rememberSavedPath } from "./saved-paths";
import { finishTransfer, progressTransfer, startTransfer } from "./transfers";

type DesktopSave = {
  client: UlmeraClient | null;
  operation: OperationHandle;
  received: number;
  isCancelled: boolean;
};

/** By transfer: what the host hasn't finished yet. */
const running = new Map<string, DesktopSave>();

export const isDesktopSaveRunning = (key: string): boolean => running.has(key);

/** The host fetches the file itself and puts it into its folder. */
export async function saveFileDesktop(
  fileId: string,
  fileName: string,
  key: string,
): Promise<void> {
  attachDesktopDownloadEvents();
  const operation = appTelemetry.operation("media.save", { fileId, platform: "desktop" });
  const save = { client: ulmeraOrNull(), operation, received: 0, isCancelled: false };
  running.set(key, save);
  startTransfer(key, { kind: "save", name: fileName, received: 0, total: 0 });
  try {
    const url = await downloadAddress(ulmera(), fileId, "original", operation);
    if (save.isCancelled) endSave({ key, state: "canceled" }, save);
    else await invokeDesktop("download_to_folder", { url, fileName, key }, operation.context);
  } catch (error) {
    pageLog("web", "error", "[downloads] desktop save failed", { error: String(error), fileId });
    endSave({ key, state: "error" }, save, error);
  }
}

export function cancelDesktopSave(key: string): void {
  const save = running.get(key);
  if (!save) return;
  save.isCancelled = true;
  invokeDesktop("download_cancel", { key }).then(
    // The host says nothing of a download that hadn't begun.
    () => endSave({ key, state: "canceled" }, save),
    () => {
      // It has reported why, and the download goes on.
    },
  );
}

/** Once for the page's life: the host reports by events, also of what an earlier page has asked for. */
export const attachDesktopDownloadEvents = once(() => {
  const bridge = globalThis.desktopBridge;
  bridge?.on("download_progress", ({ key, received, total }) => {
    const save = running.get(key);
    if (save && received > save.received) {
      save.received = received;
      save.operation.progress();
    }
    progressTransfer(key, received, total);
  });
  bridge?.on("download_done", (end) => endSave(end));
});

/** Does nothing for a save that has ended already. */
function endSave(
  { key, state, path }: HostNews["download_done"],
  save = running.get(key),
  failure: unknown = failureOf(state),
): void {
  if (running.get(key) !== save) return;
  save?.operation.end(failure);
  running.delete(key);
  finishTransfer(key, state, path ? { savedPath: path } : {});
  // Whoever signed out meanwhile leaves no trace of their files.
  const isUserGone = save !== undefined && save.client !== ulmeraOrNull();
  if (state === "done" && path && key.endsWith(":save") && !isUserGone) {
    rememberSavedPath(key.slice(0, -":save".length), path);
  }
}

function failureOf(state: SaveState): Error | undefined {
  if (state === "canceled") return new DOMException("Download cancelled", "AbortError");
  return state === "error" ? new Error("Desktop download failed") : undefined;
}
