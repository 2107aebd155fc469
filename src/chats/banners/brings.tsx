/*
 * Puts the two banners into their slots of the chat list. Each offer is a function, so a slot is
 * filled only when it is called.
 */
import type { Brings } from "@/shell/brings";
import { installAppBannerSlot, notificationPermissionBannerSlot } from "@/shell/slots/chat-list";
import { InstallAppBanner } from "./InstallAppBanner";
import { NotificationPermissionBanner } from "./NotificationPermissionBanner";

export const brings: Brings = {
  offers: [
    () => notificationPermissionBannerSlot.fill(NotificationPermissionBanner),
    () => installAppBannerSlot.fill(InstallAppBanner),
  ],
};
