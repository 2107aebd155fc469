/*
 * Carries out the user's answer to a notification through the current client. Requests that fail
 * end in a toast and a null or false result, so callers needn't catch them.
 */
import type { Notification } from "@proto/ulmera/v1/domain/notification_pb";
import { ulmera } from "@/client/current-client";
import { uuidToString } from "@/schema/ids";
import { toastError } from "@/ui/overlays/toast-error";
import { openRouteTarget } from "../links/route-target";
import { uncoverChat } from "../routes/address-dialogs";

/** Answers an invitation, or takes back one's own. Gives the chat that this opened, if any. */
export async function resolveInviteNotification(
  { invite }: Notification,
  action: "accept" | "decline",
): Promise<string | null> {
  const inviteId = uuidToString(invite?.id);
  if (inviteId === null) return null;
  const { invites } = ulmera();
  try {
    if (action === "decline") await invites.decline(inviteId);
    // Null after a decline, and also when accepting gives no chat; in both cases nothing is
    // opened.
    const chatId = action === "accept" ? await invites.accept(inviteId) : null;
    if (chatId !== null) {
      uncoverChat();
      // Not awaited: the id is returned without waiting for the chat to open.
      void openRouteTarget({ kind: "chat", chatId });
    }
    return chatId;
  } catch (error) {
    // The action is part of the key, so a failed accept looks up "acceptFailed".
    toastError(`ulmera.left.notifications.errors.${action}Failed`, error);
    return null;
  }
}

/** Whether it is gone. */
export async function deleteNotification({ id }: Notification): Promise<boolean> {
  try {
    await ulmera().notifications.delete([uuidToString(id) ?? ""]);
    return true;
  } catch (error) {
    toastError("ulmera.left.notifications.errors.deleteFailed", error);
    return false;
  }
}
