import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { type Notification, NotificationSchema } from "@proto/ulmera/v1/domain/notification_pb";
import { idOf, idsOf, idText } from "../core/ids";
import { type Transaction, userLog } from "../core/transaction";

/** Puts a notification into a person's bell. Nobody is notified of what they did themselves. */
export function notify(
  tx: Transaction,
  userId: string,
  fields: MessageInitShape<typeof NotificationSchema>,
): Notification {
  const notification = create(NotificationSchema, {
    count: 1,
    ...fields,
    id: idOf(tx.newId()),
    updatedAtMs: BigInt(tx.now),
  });
  putNotification(tx, userId, notification);
  const wanted = tx.tables.settings.get(userId)?.notifyEmailKinds ?? [];
  if (wanted.includes(notification.kind) && !tx.live.isConnected(userId)) {
    tx.outcome.notices.push({ userId, notification });
  }
  return notification;
}

/** Stores a new or changed notification and shows it on all devices, from now on only as it is now. */
export function putNotification(tx: Transaction, userId: string, notification: Notification): void {
  tx.tables.notifications.put(notification, userId);
  tx.retell(userLog(userId), idText(notification.id), () => null);
  tx.toUser(userId, { case: "notificationUpserted", value: { notification } });
}

/** Takes notifications out of a person's bell. */
export function removeNotifications(tx: Transaction, userId: string, ids: readonly string[]): void {
  const removed = ids.filter((id) => tx.tables.notifications.delete(userId, id));
  for (const id of removed) tx.retell(userLog(userId), id, () => null);
  if (removed.length === 0) return;
  tx.toUser(userId, { case: "notificationsRemoved", value: { ids: idsOf(removed) } });
}

/** Takes what is settled or gone out of everybody's bell: an invitation, an event, news. */
export function forgetNotificationsAbout(
  tx: Transaction,
  what: "invite" | "event" | "news",
  id: string,
): void {
  const rows = tx.database.all<{ user: string; id: string }>(
    `SELECT user, id FROM notifications WHERE ${what} = ?`,
    id,
  );
  for (const row of rows) removeNotifications(tx, row.user, [row.id]);
}
