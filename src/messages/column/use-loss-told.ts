import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import { useEffect, useRef } from "react";
import { toast } from "sonner";
import { ulmera } from "@/client/current-client";
import { communityIdOf } from "@/derived/chats/permissions";
import { translate } from "@/i18n/i18n";
import { useRow, useValue } from "@/lib/store/hooks";
import { isUuid, uuidToString } from "@/schema/ids";
import { SyncPhase } from "@/wire/phases";

/** Says that the user is out of a group, channel or forum that was on screen a moment ago. */
function tellOfLoss({ id, kind, title, ownerUserId }: Chat): void {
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
  if (!isToldByBell)
    toast.message(title, { description: translate("ulmera.errors.notParticipant") });
}

/** Tells of it when the open chat is gone, or the forum of an open topic with it. */
export function useLossTold(chatId: string, own: Chat | undefined): void {
  const { chats, syncPhase } = ulmera().stores;
  const isLive = useValue(syncPhase) === SyncPhase.Live;
  const community = useRow(chats, communityIdOf(own));
  const last = useRef<{ chatId: string; community: Chat }>(undefined);
  useEffect(() => {
    if (community) last.current = { chatId, community };
  }, [chatId, community]);
  const isGone = own === undefined;
  useEffect(() => {
    if (!isGone || !isLive || last.current?.chatId !== chatId) return;
    const { community: lost } = last.current;
    last.current = undefined;
    // Of a forum the topics go first. A single one was just deleted.
    if (!chats.has(uuidToString(lost.id) ?? "")) tellOfLoss(lost);
  }, [chats, chatId, isGone, isLive]);
}
