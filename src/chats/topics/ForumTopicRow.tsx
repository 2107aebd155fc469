import { memo } from "react";
import type { ChatListRow } from "@/derived/chats/chat-list-row";
import { selectChat } from "@/shell/navigation/select-chat";
import { pageLog } from "@/telemetry/page-log";
import { cn } from "@/ui/cn";
import { TopicIcon } from "@/ui/peer/TopicIcon";
import {
  ChatRowContent,
  PeerKindIcon,
  RowBadges,
  RowPreview,
  RowTime,
  useRowCall,
} from "../list/entry";

type Props = { row: ChatListRow; isSelected: boolean; isHighlighted: boolean };

/** A topic in the list of its forum. Drawn anew only when its row or its call changes. */
export const ForumTopicRow = memo(function ForumTopicRow({
  row,
  isSelected,
  isHighlighted,
}: Props) {
  const { call, enter, isRosterOpen, buttons, elapsed, roster } = useRowCall(row, isSelected);
  const { chat, chatId, title } = row;
  const open = () => {
    // Under that name telemetry leaves it out: only the console of whoever reads it here has it.
    pageLog("web", "debug", "[ForumTopicItem] selected", { topicId: chatId, displayName: title });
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
        // In the narrowest panel the name needs the whole line.
        titleIcon={<PeerKindIcon kind="topic" className="@max-[12rem]:hidden" />}
        time={
          <span className="@max-[12rem]:hidden">
            <RowTime row={row} />
          </span>
        }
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
