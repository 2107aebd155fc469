/*
 * Shows one notification as a card that closes itself once it has nothing more to tell. The outer
 * component waits for a client, the middle one follows the row and decides when the toast is over,
 * and the card draws it and handles clicks. Closing goes through the caller's onClose, since the
 * caller holds the toast; nothing here hides it by local state.
 */
import { X } from "lucide-react";
import { useEffect, useEffectEvent } from "react";
import { clientAtom, ulmera } from "@/client/current-client";
import {
  isDangerNotification,
  isInviteNotification,
  omitsChatTitle,
} from "@/derived/notifications/kinds";
import { type NotificationRow, useNotificationRow } from "@/derived/notifications/rows";
import { useNotificationText } from "@/derived/notifications/texts";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useValue } from "@/lib/store/hooks";
import { ClientPeerWorld } from "@/shell/ClientPeerWorld";
import { openNotification } from "@/shell/notifications/open-notification";
import { notificationsPanelOpen } from "@/shell/notifications/panel";
import { formatListDate } from "@/text/dates";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { focusRing } from "@/ui/controls/styles";
import { InviteActions } from "@/widgets/notifications/InviteActions";
import { NotificationAvatar } from "@/widgets/notifications/NotificationAvatar";
import { NotificationSentence } from "@/widgets/notifications/NotificationSentence";
import { isAboutReadMessage } from "./bell-news";

type Props = { id: string; onClose: () => void };

/** A notification over the app, until it is read, gone or seen in the centre. */
export function NotificationToast(props: Props) {
  // Toasts stand outside the signed-in app, and may outlive it for a moment.
  return (
    useValue(clientAtom) && (
      <ClientPeerWorld>
        <LiveToast {...props} />
      </ClientPeerWorld>
    )
  );
}

/**
 * Needs a client, as ulmera() is called during render; NotificationToast mounts it only while
 * there is one.
 */
function LiveToast({ id, onClose }: Props) {
  const row = useNotificationRow(id);
  const isCentreOpen = useValue(notificationsPanelOpen);
  const { stores } = ulmera();
  const notification = row?.notification;
  // Over the chat itself it would only be in the way.
  const isSeen = useDerived(
    () => notification !== undefined && isAboutReadMessage(stores, notification),
    [stores, notification],
  );
  // A notification that has left the store counts as over too, so a toast can't outlast its row.
  const isOver = !notification || notification.isRead || isSeen || isCentreOpen;
  // Calls the latest onClose without making it a dependency: a caller that passes a new function
  // on each render doesn't start the effect again.
  const close = useEffectEvent(onClose);
  useEffect(() => {
    // Closing changes the caller's state, which must not happen while this component renders.
    if (isOver) close();
  }, [isOver]);
  // Between the loss of the row and the caller's answer to close there is nothing to draw.
  if (!row) return null;
  // An invite gets no close button. It goes when it is answered or opened, or when isOver turns
  // true.
  const isInvite = isInviteNotification(row.notification);
  return (
    <NotificationToastCard row={row} onOpened={onClose} onClose={isInvite ? undefined : onClose} />
  );
}

type CardProps = { row: NotificationRow; onOpened: () => void; onClose?: () => void };

function NotificationToastCard({ row, onOpened, onClose }: CardProps) {
  const t = useTranslate();
  const { notification, chat } = row;
  const { body, quote } = useNotificationText(row);
  // Milliseconds become whole seconds: 1700000000999 gives 1700000000.
  const time = formatListDate(Math.floor(Number(notification.updatedAtMs) / 1000));
  // An empty or missing title is filtered out below, so the time then stands without a separator.
  const place = omitsChatTitle(notification) ? "" : chat?.title;
  const open = () => {
    // The toast stays when openNotification reports that nothing was opened.
    if (openNotification(notification)) onOpened();
  };
  return (
    <div
      className={cn(
        "flex w-full items-center gap-3 rounded-xl bg-card p-3 text-card-foreground text-sm shadow-popup inset-ring-1 [--on:hsl(var(--card))]",
        isDangerNotification(notification)
          ? "inset-ring-destructive-text/60"
          : "inset-ring-foreground/15",
      )}
    >
      <NotificationAvatar row={row} />
      <div className="flex min-w-0 flex-1 flex-col gap-2">
        <button
          type="button"
          onClick={open}
          className={cn("flex w-full flex-col rounded-md text-left", focusRing)}
        >
          <span className="line-clamp-2 text-pretty break-words">
            <NotificationSentence body={body} />
          </span>
          {quote && <span className="w-full truncate text-muted-foreground">«{quote}»</span>}
          <span className="w-full truncate text-muted-foreground text-xs">
            {[place, time].filter(Boolean).join(" · ")}
          </span>
        </button>
        <InviteActions row={row} onResolved={onOpened} />
      </div>
      {onClose && (
        <IconButton
          icon={<X />}
          size="sm"
          title={t("common.actions.close")}
          onClick={onClose}
          className="self-start"
        />
      )}
    </div>
  );
}
