import type { Notification } from "@proto/ulmera/v1/domain/notification_pb";
import { toast } from "sonner";
import { ulmera } from "@/client/current-client";
import { isFromOther, isInviteNotification } from "@/derived/notifications/kinds";
import { uuidToString } from "@/schema/ids";
import { lazyPart, PartPlace } from "@/shell/lazy-part";

const NOTIFICATION_TOAST_MS = 8000;

const NotificationToast = lazyPart(
  async () => (await import("./NotificationToast")).NotificationToast,
);

/** An invitation of somebody else waits for an answer. */
export const toastDurationOf = (notification: Notification): number =>
  isInviteNotification(notification) && isFromOther(notification, ulmera().stores.selfId.get())
    ? Number.POSITIVE_INFINITY
    : NOTIFICATION_TOAST_MS;

/** Shows a notification to somebody who looks at the app. */
export function showNotificationToast(notification: Notification): void {
  const id = uuidToString(notification.id);
  if (id === null) return;
  const toastId = `notification:${id}`;
  toast(
    <PartPlace>
      <NotificationToast id={id} onClose={() => toast.dismiss(toastId)} />
    </PartPlace>,
    {
      id: toastId,
      duration: toastDurationOf(notification),
      // The card has its own.
      closeButton: false,
    },
  );
}
