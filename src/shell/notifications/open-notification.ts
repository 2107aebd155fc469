/*
 * Turns a notification into a place in the app and leads the user there. The kind chooses the
 * target and the ids decide how exact it can be: a message or an event falls back to its chat, and
 * a chat to the notification list. The same target can be written as a URL or opened in place, and
 * opening marks the notification as read first.
 */
import { type Notification, NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import { ulmera } from "@/client/current-client";
import { uuidToString } from "@/schema/ids";
import { pageLog } from "@/telemetry/page-log";
import { type NotificationRouteTarget, openRouteTarget } from "../links/route-target";
import { uncoverChat } from "../routes/address-dialogs";

/** What a notification is about. Without the id of that it leads to what is known, or to itself. */
export function notificationRouteTarget(notification: Notification): NotificationRouteTarget {
  const { kind, msgId } = notification;
  // A null from uuidToString becomes undefined here, so the checks below have one way for an id to
  // be absent.
  const [chatId, eventId, newsId, timelineId] = [
    notification.chatId,
    notification.eventId,
    notification.newsId,
    notification.timelineId,
  ].map((id) => uuidToString(id) ?? undefined);
  const centre = { kind: "notifications" } as const;
  const chat = chatId === undefined ? centre : ({ kind: "chat", chatId } as const);
  switch (kind) {
    case NotificationKind.MENTION:
    case NotificationKind.REPLY:
    case NotificationKind.REACTION:
    case NotificationKind.MISSED_CALL:
      // A message needs both ids: a mention with a chatId but no msgId opens the chat, and one
      // without a chatId ends at the notification list.
      if (chatId === undefined || msgId === undefined) return chat;
      return { kind: "message", chatId, msgId, timelineId };
    case NotificationKind.ROLE_ASSIGNED:
    case NotificationKind.JOIN_APPROVED:
      return chat;
    case NotificationKind.EVENT_SOON:
    case NotificationKind.EVENT_CREATED:
      return chatId && eventId ? { kind: "event", chatId, eventId } : chat;
    case NotificationKind.NEWS:
      return newsId ? { kind: "news", newsId } : centre;
    default:
      return centre;
  }
}

/** The address in the app that leads there. */
export function routeTargetUrl(target: NotificationRouteTarget): string {
  switch (target.kind) {
    case "message": {
      const { chatId, msgId, timelineId } = target;
      // Spreading an undefined timelineId adds nothing, so message 12 of chat c gives
      // "/chat/c?msg=12" without a tl.
      const query = new URLSearchParams({
        msg: String(msgId),
        ...(timelineId && { tl: timelineId }),
      });
      return `/chat/${encodeURIComponent(chatId)}?${query}`;
    }
    case "chat":
      return `/chat/${encodeURIComponent(target.chatId)}`;
    case "event":
      return `/chat/${encodeURIComponent(target.chatId)}?event=${encodeURIComponent(target.eventId)}`;
    case "news":
      return `/news/${encodeURIComponent(target.newsId)}`;
    case "notifications":
      return "/notifications";
    case "app":
      return "/app";
  }
}

export function markNotificationRead({ id, isRead }: Notification): void {
  const notificationId = uuidToString(id);
  // The request isn't awaited and its failure is only logged, so opening never waits for it.
  if (notificationId === null || isRead) return;
  ulmera()
    .notifications.markRead([notificationId])
    .catch((error) => pageLog("web", "warn", "[bell] markRead failed", { err: String(error) }));
}

/** Marks it read and goes where it leads; false when that is nowhere else. */
export function openNotification(notification: Notification): boolean {
  markNotificationRead(notification);
  const target = notificationRouteTarget(notification);
  if (target.kind === "notifications") return false;
  // Closes what covers the chat before the target opens, so that the target isn't hidden behind a
  // dialog.
  uncoverChat();
  void openRouteTarget(target);
  return true;
}
