import { ulmera } from "@/client/current-client";
import { pageLog } from "@/telemetry/page-log";
import { toastError } from "@/ui/overlays/toast-error";

/** Null brings the notifications of the chat back. Never fails for the caller. */
export async function muteChat(chatId: string, until: bigint | number | null): Promise<void> {
  try {
    await ulmera().chats.updateChatSettings(chatId, { mutedUntilMs: until });
  } catch (error) {
    pageLog("web", "error", "[mute] failed", { err: String(error) });
    toastError("ulmera.left.chatMenu.failed", error);
  }
}
