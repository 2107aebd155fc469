import { Bell } from "lucide-react";
import { useUnreadNotificationCount } from "@/derived/notifications/unread-count";
import { useTranslate } from "@/i18n/i18n";
import { CountBadge } from "@/ui/controls/Badge";
import { IconButton } from "@/ui/controls/IconButton";

type Props = { open: boolean; onToggle: () => void };

/** Opens the notification centre, and counts what is unread there. */
export function NotificationBell({ open, onToggle }: Props) {
  const t = useTranslate();
  const unread = useUnreadNotificationCount();
  return (
    <IconButton
      icon={<Bell />}
      title={t("ulmera.left.notifications.title")}
      active={open}
      aria-expanded={open}
      onClick={onToggle}
      // Its number reaches over the next button, whose focus ring would cover it.
      className="z-1"
      badge={
        // A longer number grows away from the bell, which stays in sight.
        <CountBadge
          count={unread}
          isRinged
          className="-translate-y-0.5 translate-x-[calc(100%-1rem)]"
        />
      }
    />
  );
}
