import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { type Notification, NotificationSchema } from "@proto/ulmera/v1/domain/notification_pb";
import { idOf } from "../core/ids";
import type { Transaction } from "../core/transaction";

/** Puts a notification into a person's bell. Nobody is notified of what he did himself. */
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
  tx.tables.notifications.put(notification, userId);
  tx.toUser(userId, { case: "notificationUpserted", value: { notification } });
  return notification;
}
