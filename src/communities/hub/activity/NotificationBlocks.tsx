/*
 * Two urgent cards over the notification hooks, each gone when its list is empty. Pending ones are
 * listed in full; missed ones are cut to a few, and a chip in the header opens the notifications
 * panel for the rest. Both hand their rows to NotificationItem, but only the missed ones get
 * deleteNotification as onDelete.
 */
import { Bell, Mail } from "lucide-react";
import {
  useInviteNotifications,
  useUnreadActivityNotifications,
} from "@/derived/notifications/rows";
import { useTranslate } from "@/i18n/i18n";
import { deleteNotification } from "@/shell/notifications/answer-notification";
import { setNotificationsPanelOpen } from "@/shell/notifications/panel";
import { NotificationItem } from "@/widgets/notifications/NotificationItem";
import { rowId } from "../home/use-fresh-rows";
import { HubBlockCard, HubChipButton } from "./HubBlockCard";

/**
 * With eight unread, five are listed and the chip counts the other three, while the header still
 * says eight.
 */
const missedShown = 5;

/** Invitations and requests that wait for an answer. */
export function PendingNotificationsBlock() {
  const translate = useTranslate();
  const rows = useInviteNotifications();
  if (rows.length === 0) return null;
  return (
    <HubBlockCard
      title={translate("ulmera.left.notifications.sections.pending")}
      icon={<Mail />}
      count={rows.length}
      isUrgent
    >
      <div className="-mx-2">
        {rows.map((row) => (
          <NotificationItem key={rowId(row)} row={row} />
        ))}
      </div>
    </HubBlockCard>
  );
}

export function MissedNotificationsBlock() {
  const translate = useTranslate();
  // The order comes from the hook and isn't changed here, so it decides which rows make it into
  // the cut.
  const rows = useUnreadActivityNotifications();
  if (rows.length === 0) return null;
  // Zero or less when everything fits; the action is then false and the header shows no chip.
  const left = rows.length - missedShown;
  return (
    <HubBlockCard
      title={translate("ulmera.hub.home.missed")}
      icon={<Bell />}
      count={rows.length}
      isUrgent
      action={
        left > 0 && (
          <HubChipButton
            label={translate("ulmera.hub.home.moreInBell", { count: left })}
            onClick={() => setNotificationsPanelOpen(true)}
          />
        )
      }
    >
      <div className="-mx-2">
        {rows.slice(0, missedShown).map((row) => (
          <NotificationItem key={rowId(row)} row={row} onDelete={deleteNotification} />
        ))}
      </div>
    </HubBlockCard>
  );
}
