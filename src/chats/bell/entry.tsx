import type { Brings } from "@/shell/brings";
import { notificationsPanelOpen, setNotificationsPanelOpen } from "@/shell/notifications/panel";
import { startNotificationSeenWatcher } from "./seen-watcher";

export { NotificationBell } from "./NotificationBell";
export { NotificationsDialog } from "./NotificationsDialog";
export { NotificationsPanel } from "./NotificationsPanel";

export const brings: Brings = {
  work: [startNotificationSeenWatcher],
  dialogs: [
    {
      key: "notifications",
      state: notificationsPanelOpen,
      read: () => (notificationsPanelOpen.get() ? "" : null),
      apply: () => setNotificationsPanelOpen(true),
      close: () => setNotificationsPanelOpen(false),
    },
  ],
};
