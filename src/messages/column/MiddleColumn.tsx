import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { memo, Suspense, useEffect, useMemo } from "react";
import { ulmera } from "@/client/current-client";
import { useRow, useValue } from "@/lib/store/hooks";
import { showOwnChat } from "@/shell/links/show-chat";
import { isHubOpenAtom, selectedChatIdAtom } from "@/shell/navigation/navigation-state";
import { chatPeek, closeChatPeek, userPeek, useShownChat } from "@/shell/navigation/peeks";
import { selectChat } from "@/shell/navigation/select-chat";
import { chatRefOf } from "@/text/chat-names";
import { SyncPhase } from "@/wire/phases";
import { ComingPane, EmptyPane } from "./EmptyPane";
import { ChatColumn, ForumPeekView, PersonPeekView } from "./loaded-parts";
import { useLossTold } from "./use-loss-told";

/** What the user has opened: a chat, a person, the first page, or nothing. */
export function MiddleColumn() {
  const chatId = useValue(selectedChatIdAtom);
  const isHubOpen = useValue(isHubOpenAtom);
  const peek = useValue(userPeek);
  // Who is quick opens a chat before its code is there, and shall see it as soon as it is.
  useValue(ChatColumn.arrival);
  const content = () => {
    if (chatId !== null) return <SelectedChatPane chatId={chatId} isHubOpen={isHubOpen} />;
    return peek ? <PersonPeekView {...peek} /> : <EmptyPane isHubOpen={isHubOpen} />;
  };
  return (
    <div className="relative flex min-w-0 flex-1 overflow-hidden bg-chat-background pt-(--safe-top) sm:rounded-stage sm:inset-ring-1 sm:inset-ring-border/55 sm:pt-0">
      <Suspense>{content()}</Suspense>
    </div>
  );
}

type PaneProps = { chatId: string; isHubOpen: boolean };

const SelectedChatPane = memo(function SelectedChatPane({ chatId, isHubOpen }: PaneProps) {
  const { stores } = ulmera();
  const own = useRow(stores.chats, chatId);
  const isOwn = own !== undefined;
  useLossTold(chatId, own);
  const hasPeek = useValue(chatPeek) !== null;
  const chat = useShownChat(chatId);
  const isLive = useValue(stores.syncPhase) === SyncPhase.Live;
  const target = useMemo(() => chatRefOf(chat), [chat]);

  useEffect(() => {
    if (isOwn && hasPeek) closeChatPeek();
  }, [isOwn, hasPeek]);
  useEffect(() => {
    // It was left or deleted elsewhere, or the user was put out.
    if (!chat && isLive) selectChat(null);
  }, [chat, isLive]);

  const isOwnForum = own?.kind === ChatKind.FORUM;
  useEffect(() => {
    // An address led here: its topics are chosen in the list beside.
    if (isOwnForum) showOwnChat(chatId);
  }, [isOwnForum, chatId]);

  if (!chat && !isLive) return <ComingPane />;
  if (!chat || !target) return <EmptyPane isHubOpen={isHubOpen} />;
  if (chat.kind === ChatKind.FORUM) {
    return isOwn ? <EmptyPane isHubOpen={isHubOpen} /> : <ForumPeekView chat={chat} />;
  }
  return <ChatColumn target={target} chat={chat} isPeek={!isOwn} />;
});
