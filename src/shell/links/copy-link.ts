import { toast } from "sonner";
import { translate } from "@/i18n/i18n";
import { handleLink } from "@/text/share-links";
import { copyText } from "@/ui/copy-text";

/** Copies the link of a person or chat. False when there is none, or the clipboard is closed. */
export async function copyHandleLink(handle: string): Promise<boolean> {
  const link = handleLink(handle);
  if (link === null || !(await copyText(link))) return false;
  toast.success(translate("ulmera.settings.peer.publicLink.copied"));
  return true;
}
