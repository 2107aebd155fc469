export { NotificationPermissionBanner } from "./NotificationPermissionBanner";
