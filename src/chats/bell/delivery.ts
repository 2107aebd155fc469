import { composeNotifications } from "@/shell/notifications/compose-notifications";
import { showNotificationToast } from "./notification-toast";

export const deliverNotifications = composeNotifications(showNotificationToast);
