import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { BellOff, Phone } from "lucide-react";
import { motion } from "motion/react";
import { memo, useState } from "react";
import { type ChatCall, useChatCall } from "@/derived/calls/chat-call";
import type { ChatListRow } from "@/derived/chats/chat-list-row";
import { useTranslate } from "@/i18n/i18n";
import { trackAnalytics } from "@/identity/analytics";
import { useDerived, useValue } from "@/lib/store/hooks";
import { openForumTopics, showChatList } from "@/shell/navigation/navigation-state";
import { selectChat } from "@/shell/navigation/select-chat";
import { callElapsedSlot, chatRowCallSlot } from "@/shell/slots/chat-list";
import { Slot } from "@/shell/slots/slot";
import { activeCustomStatus } from "@/text/presence";
import { cn } from "@/ui/cn";
import { VerifiedBadge } from "@/ui/peer/VerifiedBadge";
import { CallRosterStrip } from "./CallRosterStrip";
import { ChatRowContent } from "./ChatRowContent";
import { ChatCallButton, RosterToggle, useCallActions } from "./call-buttons";
import { PeerKindIcon } from "./PeerKindIcon";
import { RowPicture } from "./RowPicture";
import { RowBadges, RowPreview, TopicChips } from "./row-lines";
import { quietRowText } from "./row-text";

type Props = {
  row: ChatListRow;
  timeLabel: string;
  isSelected: boolean;
  isHighlighted: boolean;
  isMinimized: boolean;
};

export function openRow({ chatId, isForum, peerKind }: ChatListRow): void {
  if (isForum) {
    openForumTopics(chatId);
    return;
  }
  selectChat(chatId);
  trackAnalytics("open_chat", { peerKind });
}

/** A chat of the list. Drawn anew only when its row or its call changes. */
export const ChatListItem = memo(function ChatListItem({
  row,
  timeLabel,
  isSelected,
  isHighlighted,
  isMinimized,
}: Props) {
  const call = useChatCall(row.chat);
  const actions = useCallActions(row, call);
  const [isRosterHidden, setIsRosterHidden] = useState(false);
  if (!call && isRosterHidden) setIsRosterHidden(false);
  const hasRoster = useValue(chatRowCallSlot.filling) !== null && call !== null && !call.isStage;
  const isRosterOpen = hasRoster && !isMinimized && !isRosterHidden;

  const open = () => {
    openRow(row);
    if (isMinimized && !row.isForum) showChatList();
  };
  const { isForum, peerKind } = row;
  const hasTopics = row.forumTopicsPreview.length > 0;
  return (
    <div className={cn("rounded-xl", isRosterOpen && "bg-tint-rest")}>
      <ChatRowContent
        peerKey={row.chatId}
        isSelected={isSelected}
        isHighlighted={isHighlighted}
        isMinimized={isMinimized}
        isOpenBelow={isRosterOpen}
        onOpen={open}
        onDoubleClick={actions?.enter}
        left={<RowPicture row={row} hasCall={call !== null} isMinimized={isMinimized} />}
        title={row.title}
        titleIcon={<PeerKindIcon kind={peerKind} />}
        titleBadge={<TitleBadges row={row} />}
        time={timeLabel}
        infoRows={hasTopics && <TopicChips row={row} />}
        preview={<RowPreview row={row} />}
        badges={
          <>
            <RowBadges row={row} isPinned={row.pinnedAtMs !== null && !(isForum && hasTopics)} />
            {call && actions?.press && <Elapsed call={call} />}
          </>
        }
        areActionsAlwaysVisible={call?.isJoined}
        actions={
          actions?.press && (
            <>
              {call && !call.isStage && (
                <RosterToggle call={call} onClick={() => setIsRosterHidden(!isRosterHidden)} />
              )}
              <ChatCallButton call={call} onClick={actions.press} />
            </>
          )
        }
      />
      {isMinimized && call && !call.isStage && peerKind !== "private" && (
        <CallRosterStrip roster={call.roster} isSelected={isSelected} />
      )}
      {isRosterOpen && (
        <motion.div
          initial={{ opacity: 0, y: -8 }}
          animate={{ opacity: 1, y: 0 }}
          transition={{ duration: 0.18, ease: [0.4, 0, 0.2, 1] }}
        >
          <Slot of={chatRowCallSlot} row={row} />
        </motion.div>
      )}
    </div>
  );
});

function TitleBadges({ row: { chat, isMuted, peerUser } }: { row: ChatListRow }) {
  const translate = useTranslate();
  const verified = peerUser ? peerUser.verified && "verifiedUser" : chat.verified && "verifiedChat";
  return (
    <>
      {peerUser?.statusEmoji && <StatusEmoji user={peerUser} />}
      {verified && (
        <VerifiedBadge
          title={translate(`ulmera.common.${verified}`)}
          className="group-data-selected/row:text-inherit"
        />
      )}
      {isMuted && (
        <BellOff aria-hidden="true" className={cn("size-3 shrink-0 stroke-2", quietRowText)} />
      )}
    </>
  );
}

/** Goes by itself when the status ends. */
function StatusEmoji({ user }: { user: User }) {
  const emoji = useDerived(() => activeCustomStatus(user)?.emoji, [user]);
  return emoji && <span className="shrink-0">{emoji}</span>;
}

/** How long the call has been running; a pulse tells a stage from a conversation. */
function Elapsed({ call: { callId, isStage } }: { call: ChatCall }) {
  if (!useValue(callElapsedSlot.filling)) return null;
  return (
    <span className="flex items-center gap-1 font-semibold text-success-text text-xs tabular-nums group-data-selected/row:text-primary-foreground/85">
      <Phone aria-hidden="true" className={cn("size-3 stroke-2", isStage && "animate-pulse")} />
      <Slot of={callElapsedSlot} callId={callId} />
    </span>
  );
}
