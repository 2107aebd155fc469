/*
 * Chooses what fills the main column from the selected chat, the peeked person and the hub, in
 * that order of precedence. These three are bundled into one view, so that useUntilGone can take
 * the whole of it when nothing is open any more. For a selected chat the pane then weighs whether
 * it is there, whether it is the user's own and whether syncing is done. Its effects correct the
 * navigation state when that no longer fits: they close a peek, drop a lost chat or lead to a
 * forum's topics.
 */
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { memo, useEffect, useMemo } from "react";
import { ulmera } from "@/client/current-client";
import { useRow, useValue } from "@/lib/store/hooks";
import { PartPlace } from "@/shell/lazy-part";
import { showOwnChat } from "@/shell/links/show-chat";
import { isHubOpenAtom, selectedChatIdAtom } from "@/shell/navigation/navigation-state";
import {
  chatPeek,
  closeChatPeek,
  type UserPeek,
  userPeek,
  useShownChat,
} from "@/shell/navigation/peeks";
import { selectChat } from "@/shell/navigation/select-chat";
import { chatRefOf } from "@/text/chat-names";
import { LastLook } from "@/ui/LastLook";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";
import { useUntilGone } from "@/ui/use-until-gone";
import { SyncPhase } from "@/wire/phases";
import { ComingPane, EmptyPane } from "./EmptyPane";
import { ChatColumn, ForumPeekView, PersonPeekView } from "./loaded-parts";
import { useLossTold } from "./use-loss-told";

/** What the user has opened: a chat, a person, the first page, or nothing. */
export function MiddleColumn() {
  const chatId = useValue(selectedChatIdAtom);
  const isHubOpen = useValue(isHubOpenAtom);
  const peek = useValue(userPeek);
  const isCompact = useWindowSizeClass() === "compact";
  useLossTold(chatId, useRow(ulmera().stores.chats, chatId));
  // Null stands for nothing opened at all, which is different from a view with empty fields. The
  // memo keeps the same object until one of the three changes.
  const view = useMemo(
    () => (chatId !== null || peek || isHubOpen ? { chatId, peek, isHubOpen } : null),
    [chatId, peek, isHubOpen],
  );
  return (
    <div className="relative flex min-w-0 flex-1 overflow-clip bg-chat-background pt-(--safe-top) sm:rounded-stage sm:inset-ring-1 sm:inset-ring-border/55 sm:pt-0">
      {contentOf(useUntilGone(view, isCompact))}
    </div>
  );
}

type View = {
  readonly chatId: string | null;
  readonly peek: UserPeek | null;
  readonly isHubOpen: boolean;
};

/**
 * Without a view each field takes its default, which ends in an EmptyPane with the hub closed. A
 * chat wins over a peek: with both set, the person isn't shown.
 */
function contentOf(view: View | null) {
  const { chatId = null, peek = null, isHubOpen = false } = view ?? {};
  if (chatId !== null) return <SelectedChatPane chatId={chatId} isHubOpen={isHubOpen} />;
  if (!peek) return <EmptyPane isHubOpen={isHubOpen} />;
  return (
    <PartPlace>
      <PersonPeekView {...peek} />
    </PartPlace>
  );
}

type PaneProps = { chatId: string; isHubOpen: boolean };

/**
 * Its props are a string and a boolean, so memo can skip it when only the peek of a person changes
 * above.
 */
const SelectedChatPane = memo(function SelectedChatPane({ chatId, isHubOpen }: PaneProps) {
  const { stores } = ulmera();
  // The user's own row, as against chat below, which can also be a chat that is merely peeked at.
  // Their difference is what makes isPeek.
  const own = useRow(stores.chats, chatId);
  const isOwn = own !== undefined;
  const hasPeek = useValue(chatPeek) !== null;
  const chat = useShownChat(chatId);
  const isLive = useValue(stores.syncPhase) === SyncPhase.Live;
  const target = useMemo(() => chatRefOf(chat), [chat]);

  // Once the chat is among the user's own, as after joining, the peek has served its purpose.
  useEffect(() => {
    if (isOwn && hasPeek) closeChatPeek();
  }, [isOwn, hasPeek]);
  // Waits for the live phase, because before it a missing chat may simply not have arrived yet.
  // Without that check, opening the app at a chat's address could throw the choice away.
  useEffect(() => {
    // It was left or deleted elsewhere, or the user was put out.
    if (!chat && isLive) selectChat(null);
  }, [chat, isLive]);

  // Only the user's own forum is led on to its topics. One that is peeked at has no own row and
  // gets ForumPeekView.
  const isOwnForum = own?.kind === ChatKind.FORUM;
  useEffect(() => {
    // An address led here: its topics are chosen in the list beside.
    if (isOwnForum) showOwnChat(chatId);
  }, [isOwnForum, chatId]);

  // On a phone nothing takes its place: the column slides away.
  const isCompact = useWindowSizeClass() === "compact";
  return (
    <LastLook of={chatId} isGone={isCompact && (!chat || isOwnForum)}>
      {paneOf()}
    </LastLook>
  );

  // For a compact window a missing chat or an own forum gives the bare pane. In a wider one, a
  // chat missing before the live phase does too, but one missing after it, or an own forum, gives
  // EmptyPane. It is a function declaration, so it can be called above the place where it stands.
  function paneOf() {
    if (!chat || !target || isOwnForum) {
      const isComing = isCompact || (!chat && !isLive);
      return isComing ? <ComingPane /> : <EmptyPane isHubOpen={isHubOpen} />;
    }
    return (
      <PartPlace fallback={<ComingPane />}>
        {chat.kind === ChatKind.FORUM ? (
          <ForumPeekView chat={chat} />
        ) : (
          <ChatColumn target={target} chat={chat} isPeek={!isOwn} />
        )}
      </PartPlace>
    );
  }
});
