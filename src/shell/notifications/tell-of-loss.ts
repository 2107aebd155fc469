import { type Chat, ChatKind, ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import { toast } from "sonner";
import { ulmera, ulmeraOrNull } from "@/client/current-client";
import { chatPermissions } from "@/derived/chats/permissions";
import { translate } from "@/i18n/i18n";
import { isUuid, uuidToString } from "@/schema/ids";

const toastOf = (chatId: string | null) => `lost:${chatId}`;

const isToldByBell = (chatId: string | null): boolean =>
  [...(ulmeraOrNull()?.stores.notifications.values() ?? [])].some(
    (notification) =>
      notification.kind === NotificationKind.BANNED &&
      !notification.isRead &&
      isUuid(notification.chatId, chatId),
  );

/** Whether the user has just heard that they are out of a chat. */
export const isLossTold = (chatId: string): boolean =>
  isToldByBell(chatId) || toast.getToasts().some(({ id }) => id === toastOf(chatId));

/**
 * Says that the user is out of a group, channel or forum that was on screen a moment ago, or that its
 * topic is gone. Several screens of it may say so: it is told once.
 */
export function tellOfLoss({ id, kind, title, ownerUserId, parentChatId }: Chat): void {
  const lostId = toastOf(uuidToString(id));
  if (kind === ChatKind.TOPIC) {
    // Whoever may delete topics has most likely just done so.
    const { can } = chatPermissions(uuidToString(parentChatId) ?? "").get();
    const description = translate("ulmera.errors.notFound");
    if (!can(ChatPermission.MANAGE_TOPICS)) toast.message(title, { id: lostId, description });
    return;
  }
  // Nobody but themselves takes a chat from its owner, and a direct one is deleted by either side.
  if (kind === ChatKind.DIRECT || isUuid(ownerUserId, ulmera().stores.selfId.get())) return;
  if (isToldByBell(uuidToString(id))) return;
  const description = translate("ulmera.errors.notParticipant");
  toast.message(title, { id: lostId, description });
}
