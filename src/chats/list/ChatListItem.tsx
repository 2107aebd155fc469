/*
 * Draws one chat of the list: the row's data fills the slots of the content, and the call of the
 * row adds its buttons, elapsed time and roster around it. What `useRowCall` returns is shared out
 * here, so the picture, the badges, the actions and the double click agree on the same call. A
 * press goes through `openRow`, which the list's keyboard navigation uses too, so both ways of
 * opening a chat behave alike.
 */
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { BellOff } from "lucide-react";
import { memo } from "react";
import type { ChatListRow } from "@/derived/chats/chat-list-row";
import { useTranslate } from "@/i18n/i18n";
import { trackAnalytics } from "@/identity/analytics";
import { useDerived } from "@/lib/store/hooks";
import { openForumTopics, showChatList } from "@/shell/navigation/navigation-state";
import { selectChat } from "@/shell/navigation/select-chat";
import { activeCustomStatus } from "@/text/presence";
import { cn } from "@/ui/cn";
import { VerifiedBadge } from "@/ui/peer/VerifiedBadge";
import { CallRosterStrip } from "@/widgets/calls/CallRosterStrip";
import { ChatRowContent } from "./ChatRowContent";
import { PeerKindIcon } from "./PeerKindIcon";
import { RowPicture } from "./RowPicture";
import { useRowCall } from "./row-call";
import { RowBadges, RowPreview, RowTime, TopicChips } from "./row-lines";
import { quietRowText } from "./row-text";

type Props = {
  row: ChatListRow;
  isSelected: boolean;
  isHighlighted: boolean;
  isMinimized: boolean;
};

/**
 * A forum returns early: its topics open, but no chat is selected and no `open_chat` is recorded.
 * Other kinds do both.
 */
export function openRow({ chatId, isForum, peerKind }: ChatListRow): void {
  if (isForum) {
    openForumTopics(chatId);
    return;
  }
  selectChat(chatId);
  trackAnalytics("open_chat", { kind: peerKind });
}

/** A chat of the list. Drawn anew only when its row or its call changes. */
export const ChatListItem = memo(function ChatListItem({
  row,
  isSelected,
  isHighlighted,
  isMinimized,
}: Props) {
  const { call, enter, isRosterOpen, buttons, elapsed, roster } = useRowCall(
    row,
    isSelected,
    isMinimized,
  );

  const open = () => {
    openRow(row);
    // A forum is left out because `openRow` has just opened its topics, and these are what the
    // press was for.
    if (isMinimized && !row.isForum) showChatList();
  };
  const { isForum, peerKind } = row;
  // A forum with topics to preview passes `isPinned` as false even when it is pinned; without
  // topics it keeps the mark. The test is against null, so a `pinnedAtMs` of zero still counts as
  // pinned.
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
        onDoubleClick={enter}
        left={<RowPicture row={row} hasCall={call !== null} isMinimized={isMinimized} />}
        title={row.title}
        titleIcon={<PeerKindIcon kind={peerKind} />}
        titleBadge={<TitleBadges row={row} />}
        time={<RowTime row={row} />}
        infoRows={hasTopics && <TopicChips row={row} />}
        preview={<RowPreview row={row} />}
        badges={
          <>
            <RowBadges row={row} isPinned={row.pinnedAtMs !== null && !(isForum && hasTopics)} />
            {elapsed}
          </>
        }
        areActionsAlwaysVisible={call?.isJoined}
        actions={buttons}
      />
      {isMinimized && call && !call.isStage && peerKind !== "private" && (
        <CallRosterStrip roster={call.roster} isSelected={isSelected} />
      )}
      {roster}
    </div>
  );
});

/**
 * Where the row has a person, their own verification counts and that of the chat isn't looked at;
 * the chat is asked only when `peerUser` is missing. The title follows the same choice.
 */
function TitleBadges({ row: { chat, isMuted, peerUser } }: { row: ChatListRow }) {
  return (
    <>
      {peerUser?.statusEmoji && <StatusEmoji user={peerUser} />}
      {(peerUser ?? chat).verified && (
        <Verified what={peerUser ? "verifiedUser" : "verifiedChat"} />
      )}
      {isMuted && (
        <BellOff aria-hidden="true" className={cn("size-3 shrink-0 stroke-2", quietRowText)} />
      )}
    </>
  );
}

function Verified({ what }: { what: "verifiedUser" | "verifiedChat" }) {
  const translate = useTranslate();
  return (
    <VerifiedBadge
      title={translate(`ulmera.common.${what}`)}
      className="group-data-selected/row:text-inherit"
    />
  );
}

/** Goes by itself when the status ends. */
function StatusEmoji({ user }: { user: User }) {
  // Listing `user` has the status worked out again when the row gets a new user object. Without an
  // emoji the result is empty and no span is left in the title.
  const emoji = useDerived(() => activeCustomStatus(user)?.emoji, [user]);
  return emoji && <span className="shrink-0">{emoji}</span>;
}
