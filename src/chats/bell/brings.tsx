/*
 * Registers the background work for a client and one dialog whose open state lives in a shared
 * store, so that reading, opening and closing it go through the same value. The delivery code is
 * imported lazily, apart from this module.
 */
import type { Brings } from "@/shell/brings";
import { lazyWork } from "@/shell/lazy-work";
import { notificationsPanelOpen, setNotificationsPanelOpen } from "@/shell/notifications/panel";
import { prepareCentre } from "./loaded-parts";
import { startNotificationSeenWatcher } from "./seen-watcher";
import { showUnreadTitle } from "./unread-title";

export const brings: Brings = {
  work: [
    startNotificationSeenWatcher,
    showUnreadTitle,
    prepareCentre,
    lazyWork(async () => (await import("./delivery")).deliverNotifications),
  ],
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
