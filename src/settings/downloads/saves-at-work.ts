import { toast } from "sonner";
import type { UlmeraClient } from "@/client/current-client";
import { attachDesktopDownloadEvents } from "@/client/files/save-on-desktop";
import { type Transfer, transfers } from "@/client/files/transfers";
import { translate } from "@/i18n/i18n";
import { isFramelessWindow } from "@/lib/desktop";

function tellIfFailed(key: string, { kind, state, name }: Transfer): void {
  if (kind !== "save" || state !== "error") return;
  const known = name || translate("ulmera.left.downloads.unnamed");
  toast.error(translate("ulmera.left.downloads.saveFailed", { name: known }), {
    id: `save ${key}`,
  });
}

/**
 * Follows files on their way to the disk. A failed one has a sentence where no list of downloads is seen:
 * that stands in the title bar, which only windows without a frame have.
 */
export function followSaves(_client: UlmeraClient, dueAtMs: number): () => void {
  attachDesktopDownloadEvents();
  if (isFramelessWindow) return () => {};
  for (const [key, transfer] of transfers.entries()) {
    if (transfer.startedAtMs >= dueAtMs) tellIfFailed(key, transfer);
  }
  return transfers.listen((key) => {
    const transfer = key && transfers.get(key);
    if (transfer) tellIfFailed(key, transfer);
  });
}
