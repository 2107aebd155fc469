import { isDesktopApp } from "@/lib/desktop";
import { cancelWebSave, isWebSaveRunning, saveFileWeb } from "./save-in-browser";
import { cancelDesktopSave, isDesktopSaveRunning, saveFileDesktop } from "./save-on-desktop";
import { pathExists, revealInFolder, savedPaths } from "./saved-paths";
import { saveTransferKey } from "./transfers";

export const isSaveRunning = (key: string): boolean =>
  isWebSaveRunning(key) || isDesktopSaveRunning(key);

/**
 * Puts a file on the user's disk; the list of transfers tells how it goes. The desktop app shows the
 * copy that it has already. In a browser, call it directly from the click.
 */
export function saveMediaFile(fileId: string | null | undefined, fileName?: string): void {
  if (!fileId) return;
  const key = saveTransferKey(fileId);
  if (isSaveRunning(key)) return;
  const name = fileName || "file";
  if (isDesktopApp) void revealOrSave(fileId, name, key);
  else void saveFileWeb(fileId, name, key);
}

async function revealOrSave(fileId: string, fileName: string, key: string): Promise<void> {
  const path = savedPaths.get()[fileId];
  if (path && (await pathExists(path))) revealInFolder(path);
  // Another click may have been faster.
  else if (!isSaveRunning(key)) await saveFileDesktop(fileId, fileName, key);
}

export function cancelSave(fileId: string): void {
  const key = saveTransferKey(fileId);
  cancelWebSave(key);
  cancelDesktopSave(key);
}
