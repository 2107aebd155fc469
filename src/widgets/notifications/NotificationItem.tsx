/*
 * Shows one notification as a row that can be pressed anywhere, with its avatar, its sentence, an
 * optional second line and what can be done with it. A press goes to openNotification, and
 * onOpened follows only if that reports success. An invitation has its answers at the end of the
 * row, and they report to the same onOpened; other kinds have the time, the unread dot and perhaps
 * a delete button there. The component is memoised, so a parent spares it needless renders only by
 * passing the same row and callbacks again.
 */
import { Trash2 } from "lucide-react";
import { memo, useId } from "react";
import { isInviteNotification, omitsChatTitle } from "@/derived/notifications/kinds";
import type { NotificationRow } from "@/derived/notifications/rows";
import { useNotificationText } from "@/derived/notifications/texts";
import { useTranslate } from "@/i18n/i18n";
import { openNotification } from "@/shell/notifications/open-notification";
import { formatTimeOfDay } from "@/text/dates";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { focusRing } from "@/ui/controls/styles";
import { isStrayClick } from "@/ui/stray-click";
import { InviteActions } from "./InviteActions";
import { NotificationAvatar } from "./NotificationAvatar";
import { NotificationSentence } from "./NotificationSentence";

type Props = {
  row: NotificationRow;
  /** It led somewhere, or its invitation was answered. */
  onOpened?: () => void;
  /**
   * Without it there is no delete button, and the time doesn't fade on hover. Invitations don't
   * show the button even when it is given.
   */
  onDelete?: (notification: NotificationRow["notification"]) => unknown;
};

/** One line of the notification centre. */
export const NotificationItem = memo(function NotificationItem({ row, onOpened, onDelete }: Props) {
  const t = useTranslate();
  // Ties the button that covers the row to the text it is named after, since the button has no
  // content of its own.
  const textId = useId();
  const { notification, chat } = row;
  const { isRead, updatedAtMs } = notification;
  const { body, quote } = useNotificationText(row);
  const isInvite = isInviteNotification(notification);
  const time = formatTimeOfDay(updatedAtMs);
  // Absent parts are filtered out, so the dots stand only between real ones: the quote "hi" from
  // the chat "Team" gives «hi» · Team. An invitation carries its time here because the answers
  // take the place where it would stand.
  const secondLine = [
    quote && `«${quote}»`,
    !omitsChatTitle(notification) && chat?.title,
    isInvite && time,
  ].filter(Boolean);
  // Opening may lead nowhere; onOpened is then left out.
  const open = () => {
    if (openNotification(notification)) onOpened?.();
  };
  // The covering button comes first, and what follows is positioned so as to paint above it.
  // Avatar, text and time let the pointer through to that button, while the answers and the delete
  // button take presses themselves. The text is hidden from screen readers because the button
  // already speaks it through aria-labelledby, which works with hidden elements too. Any new
  // control in the row has to be positioned and must keep its pointer events, or the covering
  // button gets its presses.
  return (
    <div
      data-slot="notification-item"
      className={cn(
        "group/item relative flex min-h-14 items-center gap-3 rounded-xl p-2 hover:bg-tint-hover",
        // Where words wouldn't fit beside the answers, those stand below.
        isInvite && "flex-wrap justify-end",
      )}
    >
      {/* Under everything, so that the whole row can be pressed. */}
      <button
        type="button"
        aria-labelledby={textId}
        onClick={open}
        className={cn("absolute inset-0 cursor-pointer rounded-xl", focusRing)}
      />
      <span className="pointer-events-none relative flex">
        <NotificationAvatar row={row} />
      </span>
      <span
        id={textId}
        aria-hidden="true"
        className={cn(
          "pointer-events-none relative flex min-w-0 flex-1 flex-col",
          isInvite && "min-w-32",
        )}
      >
        <span
          className={cn(
            "text-pretty break-words text-sm",
            // Whoever answers has to read to the end what is asked.
            !isInvite && "line-clamp-2",
            isRead ? "text-foreground/90" : "font-semibold",
          )}
        >
          <NotificationSentence body={body} />
        </span>
        {secondLine.length > 0 && (
          <span className="truncate text-muted-foreground text-xs">{secondLine.join(" · ")}</span>
        )}
      </span>
      {isInvite ? (
        <span className="relative">
          <InviteActions row={row} onResolved={onOpened} compact />
        </span>
      ) : (
        <>
          <span
            className={cn(
              "pointer-events-none relative flex shrink-0 flex-col items-end gap-2 self-start pt-0.5 transition-opacity duration-150",
              onDelete &&
                "pointer-fine:group-hover/item:opacity-0 pointer-fine:group-has-[[data-delete]:focus-visible]/item:opacity-0",
            )}
          >
            <time className="text-muted-foreground text-xs tabular-nums">{time}</time>
            {!isRead && <span className="size-2 rounded-full bg-primary-text" />}
          </span>
          {onDelete && (
            <IconButton
              data-delete
              icon={<Trash2 />}
              size="sm"
              title={t("ulmera.left.notifications.actions.delete")}
              onClick={(click) => isStrayClick(click) || onDelete(notification)}
              className="absolute right-2 opacity-0 focus-visible:opacity-100 group-hover/item:opacity-100 pointer-coarse:hidden"
            />
          )}
        </>
      )}
    </div>
  );
});
