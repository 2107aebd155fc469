/*
 * Draws the chats picked by useContinueChats as a card of clickable rows. They arrive already
 * filtered, sorted and cut to a few in signals.ts, so nothing is chosen here, and the count in the
 * header is the number of rows, not of unread messages. A click on a row opens its chat through
 * openRouteTarget.
 */
import { MessageSquareText } from "lucide-react";
import type { ChatListRow } from "@/derived/chats/chat-list-row";
import { useTranslate } from "@/i18n/i18n";
import { openRouteTarget } from "@/shell/links/route-target";
import { cn } from "@/ui/cn";
import { Badge, CountBadge } from "@/ui/controls/Badge";
import { focusRing } from "@/ui/controls/styles";
import { ChatAvatar } from "@/ui/peer/ChatAvatar";
import { HubBlockCard } from "./HubBlockCard";
import { useContinueChats } from "./signals";

/** Where the user left something unfinished or unread. */
export function ContinueChatsBlock() {
  const translate = useTranslate();
  const rows = useContinueChats();
  // Inside a HubMasonry block, drawing nothing measures as height 0, and the layout then gives the
  // card no place.
  if (rows.length === 0) return null;
  return (
    <HubBlockCard
      title={translate("ulmera.hub.home.continue")}
      icon={<MessageSquareText />}
      count={rows.length}
    >
      <div className="-mx-2">
        {rows.map((row) => (
          <ContinueRow key={row.chatId} row={row} />
        ))}
      </div>
    </HubBlockCard>
  );
}

function ContinueRow({ row }: { row: ChatListRow }) {
  const translate = useTranslate();
  // With a draft, the second line is the draft label and messageText, without the sender.
  // Otherwise sender and text are joined by ": ", and the filter drops an empty part first: with
  // no senderName the line reads "Hi", not ": Hi".
  const { chat, chatId, title, hasDraft, senderName, messageText } = row;
  return (
    <button
      type="button"
      onClick={() => void openRouteTarget({ kind: "chat", chatId })}
      className={cn(
        "flex min-h-14 w-full items-center gap-3 rounded-xl p-2 text-left text-sm hover:bg-tint-hover",
        focusRing,
      )}
    >
      <ChatAvatar chat={chat} title={title} />
      <span className="flex min-w-0 flex-1 flex-col">
        <span className="truncate font-semibold">{title}</span>
        <span className="truncate text-muted-foreground text-xs">
          {hasDraft ? (
            <>
              <span className="text-destructive-text">
                {translate("ulmera.left.chatListItem.draft")}
              </span>{" "}
              {messageText}
            </>
          ) : (
            [senderName, messageText].filter(Boolean).join(": ")
          )}
        </span>
      </span>
      {row.unreadMentions > 0 && <Badge variant="accent">@</Badge>}
      <CountBadge count={row.unreadCount} variant={row.isMuted ? "quiet" : "primary"} />
    </button>
  );
}
