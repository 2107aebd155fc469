import { composeNotifications } from "./compose-notifications";
import { showNotificationToast } from "./notification-toast";

export const deliverNotifications = composeNotifications(showNotificationToast);
