import { clientAtom } from "@/client/current-client";
import { derived } from "@/lib/store/derived";
import { useValue } from "@/lib/store/hooks";

const unreadCount = derived(() => {
  const notifications = clientAtom.get()?.stores.notifications.values() ?? [];
  return [...notifications].filter(({ isRead }) => !isRead).length;
});

/** Notifications of all kinds that the user hasn't read. */
export const useUnreadNotificationCount = (): number => useValue(unreadCount);
