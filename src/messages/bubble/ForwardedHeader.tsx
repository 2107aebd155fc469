/*
 * Names the source of a forwarded message in one line. The timeline id in the forward is looked up
 * among the known chats; if a channel owns it, the source is a button that opens the channel and
 * jumps to the post. Otherwise the author is named, by a hidden name if there is one, else by the
 * user record. Channel and visible author take their colour from their own id.
 */
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { MessageForward } from "@proto/ulmera/v1/domain/timeline_pb";
import type { CSSProperties, MouseEvent } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { requestJump } from "@/shell/navigation/jump-request";
import { selectChat } from "@/shell/navigation/select-chat";
import { displayNameOr } from "@/text/names";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { ChatAvatar } from "@/ui/peer/ChatAvatar";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { senderNameColor } from "./sender-colour";

/** The channel that a timeline belongs to, as far as the user knows it. */
function useChannelOf(timelineId: string | null): Chat | undefined {
  const { chats } = ulmera().stores;
  return useDerived(() => {
    if (timelineId === null) return undefined;
    // The store is keyed by something other than the timeline, so the chats are walked until one
    // fits. A chat of another kind is passed over even if its timeline matches.
    for (const chat of chats.values()) {
      if (chat.kind === ChatKind.CHANNEL && uuidToString(chat.timelineId) === timelineId)
        return chat;
    }
    // With no match the header falls back to the author.
    return undefined;
  }, [timelineId, chats]);
}

/** Where a forwarded message comes from. */
export function ForwardedHeader({ forward }: { forward: MessageForward }) {
  const translate = useTranslate();
  const channel = useChannelOf(uuidToString(forward.fromTimelineId));
  return (
    <div className="my-px flex min-w-0 flex-wrap items-center gap-x-1.5 text-xs leading-[1.125rem]">
      <span className="opacity-(--meta-opacity)">
        {translate("ulmera.middle.bubble.forwardedFrom")}
      </span>
      {channel ? (
        <ChannelSourceButton channel={channel} forward={forward} />
      ) : (
        <Author forward={forward} />
      )}
    </div>
  );
}

/**
 * The colour travels as a custom property for the style sheet to use. The cast is needed because
 * React's style type doesn't list such properties.
 */
const colour = (id: string | null) => ({ "--c": senderNameColor(id) }) as CSSProperties;

type ChannelProps = { channel: Chat; forward: MessageForward };

/** Leads to the post in its channel. */
function ChannelSourceButton({ channel, forward }: ChannelProps) {
  const channelId = uuidToString(channel.id);
  const open = (event: MouseEvent) => {
    // The message around the button has a click of its own while messages are being selected.
    event.stopPropagation();
    // The chat is chosen first, then the jump is asked for within it. A forward without a message
    // id still opens the channel, but jumps nowhere.
    selectChat(channelId);
    const timelineId = uuidToString(forward.fromTimelineId);
    if (forward.fromMsgId && timelineId) requestJump(forward.fromMsgId, timelineId);
  };
  return (
    <button
      type="button"
      onClick={open}
      style={colour(channelId)}
      className={cn("ink flex min-w-0 items-center gap-1.5 rounded-sm font-semibold", focusRing)}
    >
      <SmallPicture>
        <ChatAvatar chat={channel} title={channel.title} size="xs" />
      </SmallPicture>
      <span className="truncate">{channel.title}</span>
    </button>
  );
}

function Author({ forward: { fromUserId, hiddenName } }: { forward: MessageForward }) {
  const translate = useTranslate();
  const userId = uuidToString(fromUserId);
  // The hook has to run before the early return below, since React needs the same hooks in the
  // same order on each render.
  const user = useRow(ulmera().stores.users, userId);
  // A hidden name wins over a user id and gets neither picture nor colour.
  if (hiddenName)
    return <b className="truncate font-semibold opacity-(--meta-opacity)">{hiddenName}</b>;
  return (
    <span style={colour(userId)} className="ink flex min-w-0 items-center gap-1.5 font-semibold">
      {user && (
        <SmallPicture>
          <UserAvatar user={user} size="xs" openProfile />
        </SmallPicture>
      )}
      <span className="truncate">
        {displayNameOr(user, translate("ulmera.middle.bubble.unknownSender"))}
      </span>
    </span>
  );
}

/** A line of text is lower than the smallest picture. */
const SmallPicture = ({ children }: { children: React.ReactNode }) => (
  <span className="flex [&_[data-slot=avatar]]:size-5">{children}</span>
);
