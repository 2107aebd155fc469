import { memo } from "react";
import type { ChatListRow } from "@/derived/chats/chat-list-row";
import { useDerived } from "@/lib/store/hooks";
import { selectChat } from "@/shell/navigation/select-chat";
import { pageLog } from "@/telemetry/page-log";
import { formatListDate } from "@/text/dates";
import { cn } from "@/ui/cn";
import { TopicIcon } from "@/ui/peer/TopicIcon";
import { ChatRowContent, PeerKindIcon, RowBadges, RowPreview, useRowCall } from "../list/entry";

type Props = { row: ChatListRow; isSelected: boolean; isHighlighted: boolean };

/** A topic in the list of its forum. Drawn anew only when its row or its call changes. */
export const ForumTopicRow = memo(function ForumTopicRow({
  row,
  isSelected,
  isHighlighted,
}: Props) {
  const { call, enter, isRosterOpen, buttons, elapsed, roster } = useRowCall(row);
  const { chat, chatId, hasLastMessage, lastAtMs, title } = row;
  const time = useDerived(
    () => (hasLastMessage ? formatListDate(Math.floor(lastAtMs / 1000)) : ""),
    [hasLastMessage, lastAtMs],
  );
  const open = () => {
    pageLog("web", "debug", "[ForumTopicItem] selected", { topicId: chatId, title });
    selectChat(chatId);
  };
  return (
    <div className={cn("rounded-r-xl", isRosterOpen && "bg-tint-rest")}>
      <ChatRowContent
        peerKey={chatId}
        isSelected={isSelected}
        isHighlighted={isHighlighted}
        isFlushLeft
        isOpenBelow={isRosterOpen}
        onOpen={open}
        // Only the button begins a call.
        onDoubleClick={call ? enter : undefined}
        left={<TopicIcon topic={chat} size="md" className="rounded-xl" />}
        title={title}
        titleIcon={<PeerKindIcon kind="topic" />}
        time={time}
        preview={<RowPreview row={row} />}
        badges={
          <>
            <RowBadges row={row} isPinned={row.pinnedAtMs !== null} />
            {elapsed}
          </>
        }
        areActionsAlwaysVisible={call?.isJoined}
        actions={buttons}
      />
      {roster}
    </div>
  );
});
