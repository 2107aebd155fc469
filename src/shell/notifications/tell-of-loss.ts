import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import { toast } from "sonner";
import { ulmera } from "@/client/current-client";
import { translate } from "@/i18n/i18n";
import { isUuid, uuidToString } from "@/schema/ids";

/**
 * Says that the user is out of a group, channel or forum that was on screen a moment ago. Several
 * screens of it may say so: it is told once.
 */
export function tellOfLoss({ id, kind, title, ownerUserId }: Chat): void {
  const { notifications, selfId } = ulmera().stores;
  // Nobody but themselves takes a chat from its owner, and a direct one is deleted by either side.
  if (kind === ChatKind.DIRECT || isUuid(ownerUserId, selfId.get())) return;
  const chatId = uuidToString(id);
  const isToldByBell = [...notifications.values()].some(
    (notification) =>
      notification.kind === NotificationKind.BANNED &&
      !notification.isRead &&
      isUuid(notification.chatId, chatId),
  );
  if (isToldByBell) return;
  const description = translate("ulmera.errors.notParticipant");
  toast.message(title, { id: `lost:${chatId}`, description });
}
