/*
 * Draws the small parts of a chat row: preview text, time, pin, badges and topic chips. Each takes
 * the finished row and only chooses what to show from it. The colours depend on an ancestor marked
 * as the "row" group that carries the selected state, so outside such an ancestor the selected
 * styles don't apply.
 */
import { Pin } from "lucide-react";
import type { ChatListRow } from "@/derived/chats/chat-list-row";
import { useTranslate } from "@/i18n/i18n";
import { useDerived } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { formatListDate } from "@/text/dates";
import { cn } from "@/ui/cn";
import { Badge, CountBadge } from "@/ui/controls/Badge";
import { TopicIcon } from "@/ui/peer/TopicIcon";
import { quietRowText } from "./row-text";

/** The line of what was said last, or of what the user has begun to write. */
export function RowPreview({ row }: { row: ChatListRow }) {
  const { hasDraft, messageText, peerKind, senderName } = row;
  if (hasDraft) {
    return (
      <>
        <DraftMark /> {messageText}
      </>
    );
  }
  // The name is left out where the chat itself tells who writes, and where it is empty, else the
  // line would begin with a bare colon. In a group, "Anna" and "hi" give "Anna: hi"; in a direct
  // chat the line is just "hi".
  const saysWho = senderName !== "" && (peerKind === "group" || peerKind === "forum");
  return (
    <>
      {saysWho && (
        <span className="text-foreground/90 group-data-selected/row:text-primary-foreground">
          {senderName}:{" "}
        </span>
      )}
      {messageText}
    </>
  );
}

/**
 * On a selected row the mark takes the colour of the text around it, so bold type has to set it
 * apart instead.
 */
function DraftMark() {
  const translate = useTranslate();
  return (
    <span className="text-destructive-text group-data-selected/row:font-bold group-data-selected/row:text-inherit">
      {translate("ulmera.left.chatListItem.draft")}
    </span>
  );
}

/** When something last happened, as one says it today. */
export function RowTime({ row: { hasLastMessage, lastAtMs } }: { row: ChatListRow }) {
  // The row counts in milliseconds and the formatter gets whole seconds: 5999 becomes 5. Without a
  // last message the label is empty, whatever lastAtMs holds.
  const label = () => (hasLastMessage ? formatListDate(Math.floor(lastAtMs / 1000)) : "");
  return useDerived(label, [hasLastMessage, lastAtMs]);
}

export const PinMark = ({ className }: { className?: string }) => (
  <Pin
    aria-hidden="true"
    className={cn("size-3.5 shrink-0 rotate-40 stroke-2 opacity-80", quietRowText, className)}
  />
);

/**
 * Whether the pin shows is up to the caller here, while TopicChips reads it from the row's
 * pinnedAtMs.
 */
type BadgesProps = { row: ChatListRow; isPinned: boolean };

/** What waits in the chat, and that it is pinned. */
export function RowBadges({ row, isPinned }: BadgesProps) {
  // Mentions are tested for zero here, but the unread count goes to its badge as it is. Muting a
  // chat changes only the look of the count, not the number.
  const t = useTranslate();
  return (
    <>
      {isPinned && <PinMark />}
      {row.unreadMentions > 0 && (
        <Badge variant="accent" aria-label={t("ulmera.middle.list.unreadMentions")}>
          @
        </Badge>
      )}
      <CountBadge
        count={row.unreadCount}
        aria-label={`${t("ulmera.middle.list.unreadMessages")}: ${row.unreadCount}`}
        variant={row.isMuted ? "quiet" : "primary"}
        className="group-data-selected/row:bg-primary-foreground group-data-selected/row:text-primary"
      />
    </>
  );
}

/** The topics of a forum that were active last. */
export function TopicChips({ row }: { row: ChatListRow }) {
  return (
    <span className="flex items-center gap-1.5">
      {row.forumTopicsPreview.map((topic) => (
        <span
          key={uuidToString(topic.id)}
          className="flex h-5 min-w-0 items-center gap-1.25 rounded-sm bg-tint-hover pr-1.75 pl-0.75 text-xs"
        >
          <TopicIcon topic={topic} size="2xs" className="size-3.5 rounded-[4px]" />
          <span className="truncate">{topic.title}</span>
        </span>
      ))}
      {row.pinnedAtMs !== null && <PinMark className="ml-auto" />}
    </span>
  );
}
