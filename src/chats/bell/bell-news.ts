/*
 * Turns changes of the notification store into announcements, and announcements into words.
 * announceNotifications compares each notification's count with the one it last knew and hands
 * what is new to the announcer. That calls compose when it is about to speak, so speechOf reads
 * the store afresh and may find nothing left to say. Whether the message behind a notification was
 * read is decided here for toasts as well.
 */
import { type Notification, NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import type { ClientStores, UlmeraClient } from "@/client/current-client";
import { messageKey } from "@/client/world/message-key";
import { isCallInFullStore } from "@/derived/calls/call-session";
import { type NotificationRow, notificationRowOf } from "@/derived/notifications/rows";
import { notificationText } from "@/derived/notifications/texts";
import { translate } from "@/i18n/i18n";
import type { Unsubscribe } from "@/lib/store/value-store";
import { uuidToString } from "@/schema/ids";
import { selectedChatIdAtom } from "@/shell/navigation/navigation-state";
import { notificationRouteTarget, routeTargetUrl } from "@/shell/notifications/open-notification";
import { notificationsPanelOpen } from "@/shell/notifications/panel";
import { displayName } from "@/text/names";
import { recordOf } from "@/text/records";
import type { Announcer, Speech } from "./announcer";
import { isMessageRead } from "./message-news";
import { notificationIconFileId } from "./notification-icon";

const { BANNED, INVITE, MENTION, MISSED_CALL, NEWS, REPLY } = NotificationKind;

export function notificationTitle({ notification, chat, actor }: NotificationRow): string {
  const { kind, snippet } = notification;
  // For these kinds the snippet stands in as the title when the chat is unknown or has no title.
  const isNamedBySnippet = kind === INVITE || kind === BANNED;
  return (
    chat?.title ||
    (isNamedBySnippet && snippet) ||
    (actor && displayName(actor)) ||
    translate("ulmera.left.notifications.title")
  );
}

export function notificationBodyText(row: NotificationRow): string {
  const { body, quote } = notificationText(row);
  // A body "Reply" with the quote "Hello" gives "Reply: Hello".
  return quote ? `${body}: ${quote}` : body;
}

/** The message of somebody else that a notification is about. A reaction is about one's own. */
function messageOf({ chats }: ClientStores, notification: Notification) {
  const { kind, msgId, chatId } = notification;
  // Other kinds count as being about no message, even if they carry a msgId.
  if (msgId === undefined || ![MENTION, REPLY, MISSED_CALL].includes(kind)) return null;
  const chat = recordOf(chats, uuidToString(chatId));
  // The notification's own timeline goes first; the chat's is only the fallback. With neither, the
  // message can't be found and null is returned.
  const timelineId = uuidToString(notification.timelineId) ?? uuidToString(chat?.timelineId);
  return timelineId === null ? null : { timelineId, msgId };
}

/** Whoever has read the message, here or elsewhere, needn't be told of it. */
export function isAboutReadMessage(stores: ClientStores, notification: Notification): boolean {
  const message = messageOf(stores, notification);
  // A notification about no message is never taken as read here; its own isRead has to tell.
  return message !== null && isMessageRead(stores, message.timelineId, message.msgId);
}

type ShowToast = (notification: Notification) => void;

/**
 * Returns null when the notification has been removed or read, or its message read, since it was
 * announced.
 */
function speechOf(stores: ClientStores, id: string, showToast: ShowToast): Speech | null {
  const notification = stores.notifications.get(id);
  if (!notification || notification.isRead) return null;
  if (isAboutReadMessage(stores, notification)) return null;
  const row = notificationRowOf(stores, notification);
  const chatId = uuidToString(notification.chatId);
  return {
    title: notificationTitle(row),
    body: notificationBodyText(row),
    tag: id,
    iconFileId: notificationIconFileId(row.chat, row.actor),
    route: routeTargetUrl(notificationRouteTarget(notification)),
    // Made anew for each speech, so the announcer, which runs equal functions once, still runs
    // this for each notification.
    whileLooking() {
      // Whoever was put out of the chat on screen sees only that it is gone.
      const isOnScreen =
        chatId !== null &&
        chatId === selectedChatIdAtom.get() &&
        stores.chats.has(chatId) &&
        !isCallInFullStore.get();
      // News have a toast of their own.
      if (notification.kind === NEWS || notificationsPanelOpen.get() || isOnScreen) return;
      showToast(notification);
    },
  };
}

/** Tells of what comes into the bell from then on, and of what more people join in. */
export function announceNotifications(
  { stores }: UlmeraClient,
  announcer: Announcer,
  { sinceMs, showToast }: { sinceMs: number; showToast: ShowToast },
): Unsubscribe {
  const { notifications } = stores;
  /** By id: how many actions were known of. */
  const known = new Map<string, number>();
  // Gives the notification only if its count has grown, and remembers that count. An unknown id
  // starts at -1, so even a count of 0 is new. With 2 known, another change at 2 gives null and
  // one at 3 is told.
  const look = (id: string): Notification | null => {
    const notification = notifications.get(id);
    if (!notification || notification.count <= (known.get(id) ?? -1)) return null;
    known.set(id, notification.count);
    return notification;
  };
  const tell = (id: string, isLate = false) => {
    const notification = look(id);
    // Stands after look on purpose: the count of a read notification is remembered too, so it
    // isn't told later at the same count.
    if (!notification || notification.isRead) return;
    const happenedAtMs = Number(notification.updatedAtMs);
    // Old ones are dropped, but their count is known by now.
    if (happenedAtMs < sinceMs) return;
    const message = messageOf(stores, notification);
    // Notifications about one message share its key and so count as the same thing. Others carry
    // the count, so that "id:3" and "id:4" are told separately when somebody joins in.
    announcer.announce({
      about: message
        ? messageKey(message.timelineId, message.msgId)
        : `${id}:${notification.count}`,
      happenedAtMs,
      group: id,
      isLate,
      compose: () => speechOf(stores, id, showToast),
    });
  };
  // Goes through what is there already, chiefly to learn the counts. What is unread and not older
  // than sinceMs is announced as late, which spares it the toast.
  for (const id of notifications.keys()) tell(id, true);
  return notifications.listen((changed) => {
    // A change without an id may concern any notification, so all are looked at; look drops those
    // whose count hasn't grown.
    for (const id of changed === undefined ? [...notifications.keys()] : [changed]) tell(id);
  });
}
