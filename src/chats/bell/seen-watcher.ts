/*
 * While the panel is open, a change in the stored notifications or in the panel's state reports
 * the id with the latest updatedAtMs, unless that id was reported last.
 */
import type { ClientWork } from "@/client/tasks/client-work";
import { uuidToString } from "@/schema/ids";
import { notificationsPanelOpen, setNotificationsPanelOpen } from "@/shell/notifications/panel";

/** Tells the service what the user has seen while the centre is open. */
export const startNotificationSeenWatcher: ClientWork = ({ stores, notifications }) => {
  let reportedId: string | null = null;
  const report = () => {
    if (!notificationsPanelOpen.get()) return;
    const newest = [...stores.notifications.values()].reduce(
      (latest, one) => (latest && latest.updatedAtMs >= one.updatedAtMs ? latest : one),
      undefined as ReturnType<typeof stores.notifications.get>,
    );
    const id = uuidToString(newest?.id);
    if (id === null || id === reportedId) return;
    // Set before the request settles, so that further changes meanwhile don't send the same id
    // again. A late failure clears it only if no newer id has taken its place.
    reportedId = id;
    notifications.markSeen(id).catch(() => {
      // The next change sends it again.
      if (reportedId === id) reportedId = null;
    });
  };
  report();
  const stops = [notificationsPanelOpen.listen(report), stores.notifications.listen(report)];
  return () => {
    for (const stop of stops) stop();
    setNotificationsPanelOpen(false);
  };
};
