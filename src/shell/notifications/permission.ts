import { ValueStore } from "@/lib/store/value-store";

const hasNotifications = (): boolean => "Notification" in globalThis;

const permissionNow = (): NotificationPermission | "unsupported" =>
  hasNotifications() ? Notification.permission : "unsupported";

/** Whether the browser lets the page notify the user. */
export const notificationPermission = new ValueStore(permissionNow());

// The user may also decide in another tab, or in the browser's own settings.
void globalThis.navigator?.permissions
  ?.query({ name: "notifications" })
  .then((status) => {
    status.onchange = () => notificationPermission.set(permissionNow());
  })
  .catch(() => {});

/** The user doesn't want to be asked again while this page is open. */
export const notificationBannerDismissed = new ValueStore(false);

export async function requestNotificationPermission(): Promise<
  NotificationPermission | "unsupported"
> {
  try {
    if (hasNotifications()) await Notification.requestPermission();
  } catch {
    // The browser says below what it made of the question.
  }
  notificationPermission.set(permissionNow());
  return notificationPermission.get();
}
