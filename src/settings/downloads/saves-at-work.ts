import { toast } from "sonner";
import { attachDesktopDownloadEvents } from "@/client/files/save-on-desktop";
import { transfers } from "@/client/files/transfers";
import type { ClientWork } from "@/client/tasks/client-work";
import { translate } from "@/i18n/i18n";
import { isFramelessWindow } from "@/lib/desktop";

/**
 * Follows files on their way to the disk. A failed one has a sentence where no list of downloads is seen:
 * that stands in the title bar, which only windows without a frame have.
 */
export const followSaves: ClientWork = () => {
  attachDesktopDownloadEvents();
  if (isFramelessWindow) return () => {};
  return transfers.listen((key) => {
    const transfer = key === undefined ? undefined : transfers.get(key);
    if (transfer?.kind !== "save" || transfer.state !== "error") return;
    const name = transfer.name || translate("ulmera.left.downloads.unnamed");
    toast.error(translate("ulmera.left.downloads.saveFailed", { name }), { id: `save ${key}` });
  });
};
