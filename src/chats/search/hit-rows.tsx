/*
 * Draws the rows of the search results, one component for each kind of hit, all on the same button
 * layout. Each component turns its hit into a picture, a name and a line, and decides what a click
 * does: own chats, people and messages are opened directly, while a chat from the global search is
 * handed to the caller first. Names and times are derived from the stores while drawing, so rows
 * can follow later changes.
 */
import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import type { SearchChatsResponse_Hit } from "@proto/ulmera/v1/rpc/chat_pb";
import type { ReactNode } from "react";
import { ulmera } from "@/client/current-client";
import type { ChatListRow } from "@/derived/chats/chat-list-row";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { openUser } from "@/shell/links/open-user";
import { showOwnChat } from "@/shell/links/show-chat";
import { searchTimeLabel } from "@/text/dates";
import { activeCustomStatus } from "@/text/presence";
import { lastMessagePreview, type PreviewOverride } from "@/text/previews";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { ChatAvatar } from "@/ui/peer/ChatAvatar";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { VerifiedBadge } from "@/ui/peer/VerifiedBadge";
import { chatOfTimeline, openMessageHit } from "./message-hits";

type RowProps = {
  picture: ReactNode;
  name: ReactNode;
  /** At the end of the first line. */
  time?: string;
  line: ReactNode;
  /**
   * A tall row grows with its text, up to two lines; the others have a fixed height and cut their
   * line off.
   */
  isTall?: boolean;
  onClick: () => void;
};

/**
 * The whole row is one button, so picture, name and line should hold nothing that can be clicked
 * by itself.
 */
function HitRow({ picture, name, time, line, isTall = false, onClick }: RowProps) {
  return (
    <button
      type="button"
      onClick={onClick}
      className={cn(
        "flex w-full shrink-0 gap-3 rounded-lg px-2 text-left hover:bg-tint-hover",
        isTall ? "py-2" : "h-14 items-center",
        focusRing,
      )}
    >
      {picture}
      <span className="flex min-w-0 flex-1 flex-col">
        <span className="flex items-baseline gap-2">
          <span className="flex min-w-0 flex-1 items-center gap-1 font-semibold max-sm:text-base">
            {name}
          </span>
          {time && (
            <span className="shrink-0 text-muted-foreground text-xs tabular-nums">{time}</span>
          )}
        </span>
        <span
          className={cn(
            "text-muted-foreground",
            isTall ? "line-clamp-2 break-words" : "truncate text-xs",
          )}
        >
          {line}
        </span>
      </span>
    </button>
  );
}

function ChatName({ title, isVerified }: { title: string; isVerified: boolean }) {
  const translate = useTranslate();
  return (
    <>
      <span className="truncate">{title}</span>
      {isVerified && <VerifiedBadge title={translate("ulmera.common.verifiedChat")} />}
    </>
  );
}

/** A chat of the user. A direct one is the other person to look at. */
export function SearchLocalChatHit({ row }: { row: ChatListRow }) {
  const { chat, chatId, peerUser, title } = row;
  // Both users and chats have these two fields, so a direct chat shows the handle of the other
  // person. The verified mark is used only for the other chats, since a person's name is drawn by
  // DisplayName.
  const { handle, verified } = peerUser ?? chat;
  return (
    <HitRow
      picture={<ChatAvatar chat={chat} title={title} />}
      name={
        peerUser ? (
          <DisplayName user={peerUser} />
        ) : (
          <ChatName title={title} isVerified={verified} />
        )
      }
      line={handle && `@${handle}`}
      onClick={() => showOwnChat(chatId)}
    />
  );
}

type ChatHitProps = {
  hit: SearchChatsResponse_Hit;
  onOpen: (hit: SearchChatsResponse_Hit) => void;
};

/** Any chat that can be found. It is shown before it is entered. */
export function SearchChatHit({ hit, onOpen }: ChatHitProps) {
  const translate = useTranslate();
  const { chat, participantsCount } = hit;
  // The chat is an optional field of the hit, and without it there is nothing to name or open.
  if (!chat) return null;
  const members = translate("ulmera.left.joinLink.members", { count: participantsCount });
  return (
    <HitRow
      picture={<ChatAvatar chat={chat} title={chat.title} />}
      name={<ChatName title={chat.title} isVerified={chat.verified} />}
      line={chat.handle ? `@${chat.handle} · ${members}` : members}
      onClick={() => onOpen(hit)}
    />
  );
}

/**
 * The second line prefers the text of the status and falls back to the handle. An empty status
 * text counts as none, while the emoji stands beside the name on its own account.
 */
export function SearchUserHit({ user }: { user: User }) {
  const status = useDerived(() => activeCustomStatus(user), [user], isSameStatus);
  return (
    <HitRow
      picture={<UserAvatar user={user} size="md" showPresence />}
      name={
        <>
          <DisplayName user={user} />
          {status?.emoji && <span className="shrink-0">{status.emoji}</span>}
        </>
      }
      line={status?.text || (user.handle && `@${user.handle}`)}
      onClick={() => openUser(uuidToString(user.id) ?? "", undefined, user)}
    />
  );
}

type Status = ReturnType<typeof activeCustomStatus>;
/**
 * Compares just the two fields that the row draws, so a new status object with the same content
 * makes no difference. Two missing statuses are equal as well.
 */
const isSameStatus = (a: Status, b: Status) => a?.emoji === b?.emoji && a?.text === b?.text;

type MessageHitProps = { message: Message; title?: PreviewOverride | undefined };

/**
 * A hit in a message. It is shown under its sender, or under its chat when the message names no
 * sender.
 */
export function SearchMessageHit({ message, title }: MessageHitProps) {
  const { stores } = ulmera();
  const sender = useRow(stores.users, uuidToString(message.senderUserId));
  // The title comes from the search results and overrides the plain preview; without one the
  // preview is made from the message alone, with the files and users it refers to.
  const preview = useDerived(
    () =>
      lastMessagePreview(message, { files: stores.files, users: stores.users, override: title }),
    [message, stores, title],
  );
  // A time of zero counts as not set. The label is then undefined, and the row leaves out its
  // place instead of showing a date from 1970.
  const time = useDerived(
    () => (message.createdAtMs ? searchTimeLabel(message.createdAtMs) : undefined),
    [message],
  );
  // Channels may leave out who writes: the chat speaks then.
  const chat = useDerived(
    () => (message.senderUserId ? undefined : chatOfTimeline(uuidToString(message.timelineId))),
    [message],
  );
  // The chat is looked up only for messages without a sender. If it isn't found either, the row
  // falls back to the picture and name of an unknown user, so it can still be clicked.
  return (
    <HitRow
      isTall
      picture={
        chat ? (
          <ChatAvatar chat={chat} title={chat.title} />
        ) : (
          <UserAvatar user={sender} size="md" />
        )
      }
      name={
        chat ? <ChatName title={chat.title} isVerified={false} /> : <DisplayName user={sender} />
      }
      time={time}
      line={preview}
      onClick={() => void openMessageHit(message)}
    />
  );
}
