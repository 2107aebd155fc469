import type { Notification } from "@proto/ulmera/v1/domain/notification_pb";
import { toast } from "sonner";
import { ulmera } from "@/client/current-client";
import { isFromOther, isInviteNotification } from "@/derived/notifications/kinds";
import { notificationRowOf } from "@/derived/notifications/rows";
import { translate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { lazyPart, PartPlace } from "@/shell/lazy-part";
import { openNotification } from "@/shell/notifications/open-notification";
import { setNotificationsPanelOpen } from "@/shell/notifications/panel";
import { notificationBodyText, notificationTitle } from "./bell-news";

const NOTIFICATION_TOAST_MS = 8000;

export const NotificationToast = lazyPart(
  async () => (await import("./NotificationToast")).NotificationToast,
);

/** An invitation of somebody else waits for an answer. */
export const toastDurationOf = (notification: Notification): number =>
  isInviteNotification(notification) && isFromOther(notification, ulmera().stores.selfId.get())
    ? Number.POSITIVE_INFINITY
    : NOTIFICATION_TOAST_MS;

/** Shows a notification to somebody who looks at the app. */
export async function showNotificationToast(notification: Notification): Promise<void> {
  const id = uuidToString(notification.id);
  if (id === null) return;
  const toastId = `notification:${id}`;
  const options = { id: toastId, duration: toastDurationOf(notification) };
  try {
    await NotificationToast.load();
  } catch {
    // Its file may be gone with an update. Nobody has asked for anything: no reason to reload, nor to
    // say nothing.
    const row = notificationRowOf(ulmera().stores, notification);
    toast(notificationTitle(row), {
      ...options,
      description: notificationBodyText(row),
      action: {
        label: translate("ulmera.app.news.open"),
        onClick: () => openNotification(notification) || setNotificationsPanelOpen(true),
      },
    });
    return;
  }
  toast(
    <PartPlace>
      <NotificationToast id={id} onClose={() => toast.dismiss(toastId)} />
    </PartPlace>,
    // The card has its own.
    { ...options, closeButton: false },
  );
}
