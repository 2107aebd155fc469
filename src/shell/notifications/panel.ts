import { ValueStore } from "@/lib/store/value-store";

/** The notification centre: beside the user's name, or a page of its own on a phone. */
export const notificationsPanelOpen = new ValueStore(false);

export const setNotificationsPanelOpen = (isOpen: boolean): void =>
  notificationsPanelOpen.set(isOpen);

export const toggleNotificationsPanel = (): void =>
  notificationsPanelOpen.set(!notificationsPanelOpen.get());
