/*
 * Watches the last message of each timeline and announces those that others write. A message
 * passes by its id first, then by time, sender and kind. Its words are composed later from the
 * stores as they are then, so that reading, deleting or muting in between silences it. Messages of
 * a call are traced back to the chat that holds the call.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import type { ClientStores, UlmeraClient } from "@/client/current-client";
import { messageKey } from "@/client/world/message-key";
import { translate } from "@/i18n/i18n";
import type { Unsubscribe } from "@/lib/store/value-store";
import { uuidToString } from "@/schema/ids";
import { routeTargetUrl } from "@/shell/notifications/open-notification";
import { uiSounds } from "@/shell/ui-sounds";
import { isMuted } from "@/text/chat-names";
import { displayNameOr } from "@/text/names";
import { recordOf } from "@/text/records";
import type { Announcer, Speech } from "./announcer";
import { isGroupLikeChat, notificationIconFileId } from "./notification-icon";

/**
 * Without a read state the mark is 0, so messages with positive ids count as unread.
 */
export const isMessageRead = (
  { readStates }: Pick<ClientStores, "readStates">,
  timelineId: string,
  msgId: bigint,
): boolean => (readStates.get(timelineId)?.lastReadMsgId ?? 0n) >= msgId;

/** The chat whose messages, or whose call's messages, are in the timeline. */
function chatOfTimeline({ chats, calls }: ClientStores, timelineId: string) {
  // Goes through the chats one by one, since a timeline id does not lead back to its chat.
  for (const [chatId, chat] of chats.entries()) {
    if (uuidToString(chat.timelineId) === timelineId) return { chatId, chat, isOfCall: false };
    const call = recordOf(calls, uuidToString(chat.callId));
    if (uuidToString(call?.timelineId) === timelineId) return { chatId, chat, isOfCall: true };
  }
  return null;
}

const playReceived = () => uiSounds.messageReceived.play();

const titleOf = (chat: Chat, senderName: string, isOfCall: boolean): string => {
  const base = (isGroupLikeChat(chat) && chat.title) || senderName || translate("common.appName");
  return isOfCall ? `${translate("ulmera.calls.chat.title")} · ${base}` : base;
};

/** What is said of a new message; null when it was read or deleted meanwhile, or its chat is muted. */
function speechOf(stores: ClientStores, timelineId: string, message: Message): Speech | null {
  const { msgId } = message;
  const last = stores.lastMessages.get(timelineId);
  // For message 7, a last message 6 means that 7 was removed. A last message 7 counts as gone if
  // it is marked deleted, and a last message 8 lets 7 pass.
  const isGone = !last || last.msgId < msgId || (last.msgId === msgId && last.isDeleted);
  if (isGone || isMessageRead(stores, timelineId, msgId)) return null;
  const place = chatOfTimeline(stores, timelineId);
  if (!place || isMuted(stores.chatSettings.get(place.chatId))) return null;
  const { chatId, chat, isOfCall } = place;
  const sender = recordOf(stores.users, uuidToString(message.senderUserId));
  // Stays empty when the sender has no name, so that titleOf can fall back to the app's name and
  // the body gets no prefix.
  const senderName = displayNameOr(sender, "");
  const text = message.text?.text || translate("ulmera.left.helpers.message");
  // In a direct chat the title already names the sender.
  const isNamed = (isGroupLikeChat(chat) || isOfCall) && senderName !== "";
  return {
    title: titleOf(chat, senderName, isOfCall),
    body: isNamed ? `${senderName}: ${text}` : text,
    tag: messageKey(timelineId, msgId),
    iconFileId: notificationIconFileId(chat, sender),
    route: routeTargetUrl({
      kind: "message",
      chatId,
      msgId,
      timelineId: isOfCall ? timelineId : undefined,
    }),
    whileLooking: playReceived,
  };
}

/** Tells of what others write from then on. */
export function announceMessages(
  { stores }: UlmeraClient,
  announcer: Announcer,
  sinceMs: number,
): Unsubscribe {
  const { lastMessages, selfId } = stores;
  /** By timeline: the newest message that was there or was told of. */
  const known = new Map<string, bigint>();
  const look = (timelineId: string): Message | null => {
    const message = lastMessages.get(timelineId);
    // Ids only rise here, so an edit or a return to an older last message is not new.
    if (!message || message.msgId <= (known.get(timelineId) ?? 0n)) return null;
    // Remembered before tell applies its checks, so an old or own message is not looked at again.
    known.set(timelineId, message.msgId);
    return message;
  };
  const tell = (timelineId: string, isLate = false) => {
    const message = look(timelineId);
    if (!message || Number(message.createdAtMs) < sinceMs) return;
    const senderId = uuidToString(message.senderUserId);
    // Messages that carry an action are left out, like those without a sender.
    if (senderId === null || senderId === selfId.get() || message.action) return;
    announcer.announce({
      about: messageKey(timelineId, message.msgId),
      happenedAtMs: Number(message.createdAtMs),
      group: timelineId,
      isLate,
      compose: () => speechOf(stores, timelineId, message),
    });
  };
  // What came between sinceMs and this moment is already in the store and would cause no change.
  // It is told as late.
  for (const timelineId of lastMessages.keys()) tell(timelineId, true);
  return lastMessages.listen((changed) => {
    // A change without a key may concern any timeline, so all are looked at. The known ids keep
    // this from repeating news.
    for (const timelineId of changed === undefined ? [...lastMessages.keys()] : [changed]) {
      tell(timelineId);
    }
  });
}
