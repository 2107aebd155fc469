/*
 * Draws the left column: a header, a scrolling list of chats and a footer with the signed-in user.
 * The forumId of the navigation state decides whether the list holds the top-level chats or the
 * topics of one forum. The list works with ids only, and a row looks up its own chat, last message
 * and unread count, so that a changed row needn't redraw the others. Clicks go to the navigation
 * functions, and the state they share brings the result back here.
 */
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { ArrowLeft, MessageCircle, Settings } from "lucide-react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useRow, useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { leftColumnWidth } from "@/shell/navigation/left-width";
import {
  navigationState,
  openForumTopics,
  setSettingsOpen,
  showChatList,
} from "@/shell/navigation/navigation-state";
import { openHub, selectChat } from "@/shell/navigation/select-chat";
import { accountDeletionBannerSlot } from "@/shell/slots/chat-list";
import { Slot } from "@/shell/slots/slot";
import { chatTitle } from "@/text/chat-names";
import { formatListDate } from "@/text/dates";
import { lastMessagePreview } from "@/text/previews";
import { BrandMark } from "@/ui/BrandMark";
import { cn } from "@/ui/cn";
import { CountBadge } from "@/ui/controls/Badge";
import { EmptyState } from "@/ui/controls/EmptyState";
import { IconButton } from "@/ui/controls/IconButton";
import { LoadingRows } from "@/ui/controls/LoadingRows";
import { focusRing } from "@/ui/controls/styles";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";
import { ChatAvatar } from "@/ui/peer/ChatAvatar";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { SyncPhase } from "@/wire/phases";

/** A plain list of chats, until the real one is there. */
export function BareLeftColumn() {
  const translate = useTranslate();
  const width = useValue(leftColumnWidth);
  const { forumId } = useValue(navigationState);
  // In a compact window the column fills the screen through its w-full class. In the other sizes
  // the inline width overrides that class with the stored column width.
  const isCompact = useWindowSizeClass() === "compact";
  const chatIds = useChatIds(forumId);
  return (
    <section
      aria-label={translate("common.appName")}
      style={isCompact ? undefined : { width }}
      className="flex min-h-0 w-full flex-col pt-[calc(var(--titlebar-h)+var(--safe-top))]"
    >
      <header className="flex h-16 shrink-0 items-center gap-2 px-3">
        {forumId ? (
          <IconButton
            icon={<ArrowLeft />}
            title={translate("ulmera.left.sidebar.backToForums")}
            onClick={showChatList}
          />
        ) : (
          <IconButton
            icon={<BrandMark isLandmark className="size-8.5!" />}
            title={translate("ulmera.left.sidebar.homeTitle")}
            onClick={openHub}
          />
        )}
        <h1 className="font-bold font-title text-lg">{translate("common.appName")}</h1>
      </header>
      {!forumId && <Slot of={accountDeletionBannerSlot} className="mx-3 mb-2" />}
      <ul className="min-h-0 flex-1 overflow-y-auto px-2">
        {chatIds.map((chatId) => (
          <li key={chatId}>
            <ChatRow chatId={chatId} />
          </li>
        ))}
        {chatIds.length === 0 && <NoChats />}
      </ul>
      <OwnFooter />
    </section>
  );
}

/**
 * An empty list can mean two things. Until the sync phase is Live the chats may still be on their
 * way, so loading rows stand there; only then does the column say that there are none.
 */
function NoChats() {
  const translate = useTranslate();
  const { sync } = useValue(ulmera().stores.connection);
  if (sync !== SyncPhase.Live) return <LoadingRows />;
  return <EmptyState icon={<MessageCircle />} title={translate("ulmera.left.chatList.noChats")} />;
}

/** The chats of the list, or the topics of a forum, the latest first. */
function useChatIds(forumId: string | null): readonly string[] {
  const { chats, lastMessages } = ulmera().stores;
  // A chat without a last message counts as 0n and sinks to the end of the list. The times are
  // bigint, hence 0n and not 0, as the two kinds can't be subtracted from each other.
  const lastAt = ({ timelineId }: Chat) =>
    lastMessages.get(uuidToString(timelineId) ?? "")?.createdAtMs ?? 0n;
  // One comparison serves both lists: a forumId of null keeps the chats for which uuidToString
  // gives null, that is those without a parent, and a forum's id keeps its topics. The sort puts
  // the later time first: with a at 1000 and b at 3000 the difference is 2000, which is positive,
  // so b goes before a. Number is needed because a comparator may not return a bigint.
  const listIds = () =>
    [...chats.entries()]
      .filter(([, chat]) => uuidToString(chat.parentChatId) === forumId)
      .sort(([, a], [, b]) => Number(lastAt(b) - lastAt(a)))
      .map(([chatId]) => chatId);
  // Two results count as equal when their joined ids match. A new message in the chat that already
  // stands first leaves "c1,c2" as it was, while one in c2 gives "c2,c1" and a new order. The list
  // depends on forumId, because listIds closes over it.
  return useDerived(listIds, [forumId], (a, b) => a.join() === b.join());
}

function ChatRow({ chatId }: { chatId: string }) {
  const { stores } = ulmera();
  const chat = useRow(stores.chats, chatId);
  // Last message and read state are stored under the timeline's id, not the chat's, so the chat
  // has to be looked up first.
  const timelineId = uuidToString(chat?.timelineId);
  const message = useRow(stores.lastMessages, timelineId);
  const unreadCount = useRow(stores.readStates, timelineId)?.unreadCount ?? 0;
  const isSelected = useValue(navigationState).selectedChatId === chatId;
  // Names in titles and previews may arrive later than the chat.
  const { files, users } = stores;
  const title = useDerived(() => chatTitle(chat, users, stores.selfId.get()), [chat]);
  const preview = useDerived(
    () => lastMessagePreview(message, { files, users, chatKind: chat?.kind }),
    [chat, message],
  );
  // This return stands after the hooks, since React needs the same hooks in the same order at
  // every render. It covers an id whose chat the store doesn't have.
  if (!chat) return null;
  // A forum isn't opened as a conversation: it goes to openForumTopics, and this column then lists
  // the chats whose parent it is.
  const open = () => (chat.kind === ChatKind.FORUM ? openForumTopics(chatId) : selectChat(chatId));
  // For a row that isn't selected aria-current is undefined rather than false, so React leaves the
  // attribute out. formatListDate is given seconds while createdAtMs counts milliseconds: 1500000
  // becomes 1500.
  return (
    <button
      type="button"
      aria-current={isSelected || undefined}
      onClick={open}
      className={cn(
        "group flex min-h-18 w-full items-center gap-3 rounded-xl px-2.5 text-left",
        isSelected ? "bg-primary text-primary-foreground" : "hover:bg-tint-hover",
        focusRing,
      )}
    >
      <ChatAvatar chat={chat} title={title} />
      <span className="flex min-w-0 flex-1 flex-col gap-0.5">
        <span className="flex items-center gap-2">
          <span className="min-w-0 flex-1 truncate font-semibold max-sm:text-base">{title}</span>
          {message && (
            <time className="text-muted-foreground text-xs tabular-nums group-aria-current:text-primary-foreground/85">
              {formatListDate(Number(message.createdAtMs) / 1000)}
            </time>
          )}
        </span>
        <span className="flex items-center gap-2">
          <span className="min-w-0 flex-1 truncate text-muted-foreground group-aria-current:text-primary-foreground/85">
            {preview}
          </span>
          <CountBadge count={unreadCount} />
        </span>
      </span>
    </button>
  );
}

function OwnFooter() {
  const translate = useTranslate();
  const { stores } = ulmera();
  // Follows two stores: the own id first, then the user under that id, so a late or changed name
  // reaches the footer too.
  const me = useRow(stores.users, useValue(stores.selfId));
  return (
    <footer className="p-(--island-pad) pb-[max(var(--island-pad),var(--safe-bottom))]">
      <div className="floating-island flex h-14 items-center gap-2.5 rounded-2xl px-2.5">
        <UserAvatar user={me} size="sm" />
        <DisplayName user={me} className="flex-1 font-semibold" />
        <IconButton
          icon={<Settings />}
          title={translate("ulmera.settings.title")}
          onClick={() => setSettingsOpen(true)}
        />
      </div>
    </footer>
  );
}
