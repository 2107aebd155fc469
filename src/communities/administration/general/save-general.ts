import { ulmera } from "@/client/current-client";
import type { ChatPatch } from "@/client/zones/chats-zone";
import { pageLog } from "@/telemetry/page-log";
import { toastError } from "@/ui/overlays/toast-error";

/** Saves one field of a chat. False when that failed, which the user is told. */
export async function saveGeneral(chatId: string, patch: ChatPatch): Promise<boolean> {
  try {
    await ulmera().chats.update(chatId, patch);
    return true;
  } catch (error) {
    pageLog("web", "error", "[peer-general] save failed", { error: String(error) });
    toastError("ulmera.settings.chat.errors.saveFailed", error);
    return false;
  }
}
