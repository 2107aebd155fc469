/*
 * Draws the round picture at the start of a notification. If there is a chat or a person to show,
 * that picture gets a small badge with the icon of the notification's kind; otherwise the icon
 * fills a tile of its own. Notifications that count as danger have destructive colours in either
 * form.
 */
import { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import { isDangerNotification, showsChatAvatar } from "@/derived/notifications/kinds";
import type { NotificationRow } from "@/derived/notifications/rows";
import { cn } from "@/ui/cn";
import { IconTile } from "@/ui/controls/IconTile";
import { ChatAvatar } from "@/ui/peer/ChatAvatar";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { notificationIcon } from "./notification-icon";

/**
 * The chat goes before the person. It relies on NotificationAvatar having found that one of the
 * two can be shown.
 */
function Picture({ notification, chat, actor }: NotificationRow) {
  if (chat && showsChatAvatar(notification)) return <ChatAvatar chat={chat} title={chat.title} />;
  return <UserAvatar user={actor} size="md" />;
}

/** Who or what a notification is about, and of which kind it is. */
export function NotificationAvatar({ row }: { row: NotificationRow }) {
  const { notification, actor, chat } = row;
  const Icon = notificationIcon(notification);
  const isDanger = isDangerNotification(notification);
  // The chat part has to match the condition in Picture. News doesn't count its actor as a
  // picture: with an actor but no chat avatar to show, it gets the plain icon tile.
  const hasPicture =
    (chat && showsChatAvatar(notification)) ||
    (actor && notification.kind !== NotificationKind.NEWS);
  if (!hasPicture) {
    return (
      <IconTile
        icon={<Icon aria-hidden="true" />}
        size="md"
        shape="circle"
        variant="accent"
        className={cn(isDanger && "bg-destructive-soft text-destructive-text")}
      />
    );
  }
  return (
    <span className="relative inline-flex shrink-0">
      <Picture {...row} />
      <span
        className={cn(
          "absolute -right-0.75 -bottom-0.75 grid size-4.5 place-items-center rounded-full shadow-[0_0_0_2px_var(--on)]",
          isDanger
            ? "bg-destructive text-destructive-foreground"
            : "bg-accent text-accent-foreground",
        )}
      >
        <Icon aria-hidden="true" className="size-2.5 stroke-[2.5]" />
      </span>
    </span>
  );
}
