import type { UlmeraClient } from "@/client/current-client";
import type { Unsubscribe } from "@/lib/store/value-store";
import { loadAhead } from "@/shell/load-ahead";
import { composeNotifications } from "./compose-notifications";
import { NotificationToast, showNotificationToast } from "./notification-toast";

const compose = composeNotifications((notification) => void showNotificationToast(notification));
/** A notification comes by itself: by then an update may have taken the file of its card away. */
const prepareCard = loadAhead(NotificationToast);

export function deliverNotifications(client: UlmeraClient, sinceMs: number): Unsubscribe {
  const stops = [compose(client, sinceMs), prepareCard(client)];
  return () => {
    for (const stop of stops) stop();
  };
}
