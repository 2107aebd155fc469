import type { NotificationRequest } from "@/lib/desktop-channels";
import { PersistedValue } from "@/lib/store/persisted-value";
import { notificationPermission } from "@/shell/notifications/permission";

export type SystemNotificationRequest = {
  readonly title: string;
  readonly body: string;
  /** A newer one with the same tag replaces the older one. */
  readonly tag: string;
  /** The address of a picture. */
  readonly icon?: string;
  readonly badge?: string;
  /** Where a click leads: an address of the app, from its "/" on. */
  readonly route: string;
  /** Lets the window of the desktop app flash until somebody looks. */
  readonly attention?: boolean;
};

/** The user's choice on this device. */
export const systemNotificationsEnabled = new PersistedValue<boolean>("ulmera:sys-notif-enabled", {
  parse: (text) => text !== "false",
  format: String,
});

/** The user looks at this page. */
export const isWindowFocused = (): boolean =>
  document.visibilityState === "visible" && document.hasFocus();

/** The app's own picture, wherever the page lies. */
const APP_LOGO_URL = new URL("pwa-192x192.png", document.baseURI).href;

/** A notification that nobody holds may lose what a click does. */
const liveWebNotifications = new Set<Notification>();

const webOptions = ({ body, tag, icon, badge }: SystemNotificationRequest) => ({
  body,
  tag,
  icon: icon ?? APP_LOGO_URL,
  badge: badge ?? APP_LOGO_URL,
});

function showWebNotification(request: SystemNotificationRequest): void {
  const { title, route } = request;
  const notification = new Notification(title, webOptions(request));
  liveWebNotifications.add(notification);
  notification.onclose = () => liveWebNotifications.delete(notification);
  notification.onclick = () => {
    window.focus();
    window.location.hash = route;
    notification.close();
  };
}

/** The service worker hears of the click, and leads to the same place. */
async function showThroughWorker(request: SystemNotificationRequest): Promise<void> {
  const { title, route } = request;
  const registration = await navigator.serviceWorker.getRegistration();
  await registration?.showNotification(title, { ...webOptions(request), data: { route } });
}

/** Drawn anew: avatars are WebP, of which systems know little. */
async function asPng(url: string): Promise<string | undefined> {
  try {
    const picture = await createImageBitmap(await (await fetch(url)).blob());
    const canvas = new OffscreenCanvas(picture.width, picture.height);
    canvas.getContext("2d")?.drawImage(picture, 0, 0);
    picture.close();
    const blob = await canvas.convertToBlob({ type: "image/png" });
    return await new Promise((resolve, reject) => {
      const reader = new FileReader();
      reader.onload = () => resolve(String(reader.result));
      reader.onerror = reject;
      reader.readAsDataURL(blob);
    });
  } catch {
    return undefined;
  }
}

/** The desktop host draws it, and can't read the page's pictures. */
export async function sendDesktopNotification(request: SystemNotificationRequest): Promise<void> {
  const { title, body, tag, route, icon, attention } = request;
  const iconDataUrl = icon && (await asPng(icon));
  const notification: NotificationRequest = { title, body, tag, route, iconDataUrl, attention };
  await globalThis.desktopBridge?.invoke("show_notification", notification);
}

/** Notifies the user outside the window, where that can be had. Never fails. */
export function showSystemNotification(request: SystemNotificationRequest): void {
  if (!systemNotificationsEnabled.get()) return;
  if (globalThis.desktopBridge?.isDesktop) {
    sendDesktopNotification(request).catch(() => {});
    return;
  }
  if (notificationPermission.get() !== "granted") return;
  try {
    showWebNotification(request);
  } catch {
    // On Android pages may not create them by themselves.
    showThroughWorker(request).catch(() => {});
  }
}
