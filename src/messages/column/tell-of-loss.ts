import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import { toast } from "sonner";
import { ulmera } from "@/client/current-client";
import { translate } from "@/i18n/i18n";
import { isUuid, uuidToString } from "@/schema/ids";

/** Says that the user is out of the chat that was on screen a moment ago. */
export function tellOfLoss({ id, kind, title, ownerUserId }: Chat): void {
  const { notifications, selfId } = ulmera().stores;
  const chatId = uuidToString(id);
  // A direct chat is deleted by either side, and a topic goes with its forum.
  const isShared = kind === ChatKind.GROUP || kind === ChatKind.CHANNEL;
  // Nobody but themselves takes a chat from its owner.
  if (!isShared || isUuid(ownerUserId, selfId.get())) return;
  const isToldByBell = [...notifications.values()].some(
    (notification) =>
      notification.kind === NotificationKind.BANNED &&
      !notification.isRead &&
      isUuid(notification.chatId, chatId),
  );
  if (!isToldByBell) toast(title, { description: translate("ulmera.errors.notParticipant") });
}
