/*
 * Offers to ask for the notification permission while that is still undecided and the offer wasn't
 * turned down. Both facts come from shared store values, so the banner goes when one of them
 * changes, not by the click itself.
 */
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import {
  notificationBannerDismissed,
  notificationPermission,
  requestNotificationPermission,
} from "@/shell/notifications/permission";
import { Banner } from "./Banner";

/** Asks whether notifications may be shown: browsers want a click for that. */
export function NotificationPermissionBanner({ className }: { className?: string }) {
  const t = useTranslate();
  const permission = useValue(notificationPermission);
  const isDismissed = useValue(notificationBannerDismissed);
  // Granted and denied both end the offer.
  if (permission !== "default" || isDismissed) return null;
  return (
    <Banner
      text={t("ulmera.settings.notifications.web.banner")}
      action={t("ulmera.settings.notifications.web.allow")}
      onAction={() => void requestNotificationPermission()}
      onDismiss={() => notificationBannerDismissed.set(true)}
      className={className}
    />
  );
}
