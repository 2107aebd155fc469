/*
 * Draws the avatar at the start of a row, a person's or a chat's, and lays marks over its corners:
 * a phone while there is a call, and the unread count when the list is minimized.
 */
import { Phone } from "lucide-react";
import type { ChatListRow } from "@/derived/chats/chat-list-row";
import { cn } from "@/ui/cn";
import { CountBadge } from "@/ui/controls/Badge";
import { ChatAvatar } from "@/ui/peer/ChatAvatar";
import { UserAvatar } from "@/ui/peer/UserAvatar";

type Props = { row: ChatListRow; hasCall: boolean; isMinimized: boolean };

/**
 * The picture at the beginning of a row. That of a person leads to their profile, unless it is all that
 * is left of the row.
 */
export function RowPicture({ row, hasCall, isMinimized }: Props) {
  const { chat, isMuted, peerUser, title, unreadCount } = row;
  // The frame takes pointer events from the picture, so presses fall through to the button
  // beneath; a person's avatar gets them back unless minimized. The count is drawn here when
  // minimized because the frame then hides the content that holds the badges. A call turns
  // presence off.
  return (
    <span className="relative flex">
      {peerUser ? (
        <span className={cn("flex", !isMinimized && "pointer-events-auto")}>
          <UserAvatar
            user={peerUser}
            size="row"
            openProfile={!isMinimized}
            showPresence={!hasCall && "inList"}
          />
        </span>
      ) : (
        <ChatAvatar chat={chat} title={title} size="row" />
      )}
      {hasCall && (
        <span className="absolute -right-0.5 -bottom-0.5 grid size-4.5 place-items-center rounded-full bg-success text-success-foreground shadow-[0_0_0_2px_var(--on)]">
          <Phone aria-hidden="true" className="size-2.5 fill-current stroke-none" />
        </span>
      )}
      {isMinimized && (
        <CountBadge
          count={unreadCount}
          variant={isMuted ? "quiet" : "primary"}
          isRinged
          className="absolute -top-1 -right-1.5 group-data-selected/row:bg-primary-foreground group-data-selected/row:text-primary"
        />
      )}
    </span>
  );
}
