import { clientValue } from "@/client/client-value";

/** The notification centre: beside the user's name, or a page of its own on a phone. */
export const notificationsPanelOpen = clientValue(false);

export const setNotificationsPanelOpen = (isOpen: boolean): void =>
  notificationsPanelOpen.set(isOpen);

export const toggleNotificationsPanel = (): void =>
  notificationsPanelOpen.set(!notificationsPanelOpen.get());
