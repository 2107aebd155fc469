/*
 * Chooses a chat's picture by its kind and draws it at one of the shared avatar sizes. Saved
 * messages need only a fixed tile, a direct chat goes through the users table to the other
 * person's avatar, and the remaining kinds go through the media lookup. The media and user lookups
 * come from the peer world context.
 */
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { Bookmark } from "lucide-react";
import { useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { dmPeerId } from "@/text/chat-names";
import { cn } from "@/ui/cn";
import { AVATAR_SIZE_CLASSES, type Size } from "@/ui/controls/size-scale";
import { Avatar } from "./Avatar";
import { peerColorVar } from "./colours";
import { useMediaUrl, usePeerWorld } from "./peer-world";
import { TopicIcon } from "./TopicIcon";
import { UserAvatar } from "./UserAvatar";

type Props = { chat: Chat; title: string; size?: Size };

/** The picture of a chat, whatever its kind. */
export function ChatAvatar({ chat, title, size = "md" }: Props) {
  // The hooks sit in the branch components, so this choice can't change the hook order of
  // ChatAvatar itself.
  switch (chat.kind) {
    case ChatKind.SAVED:
      return <SavedMessagesTile size={size} />;
    case ChatKind.DIRECT:
      return <DirectChatAvatar chat={chat} title={title} size={size} />;
    case ChatKind.TOPIC:
      // The size is passed on explicitly, so a topic gets "md" here and not TopicIcon's own
      // default "sm".
      return <TopicIcon topic={chat} size={size} />;
    default:
      return <ChatPhotoAvatar chat={chat} title={title} size={size} />;
  }
}

function SavedMessagesTile({ size }: { size: Size }) {
  return (
    <span
      data-slot="saved-messages-tile"
      className={cn(
        "inline-grid shrink-0 place-items-center rounded-xl bg-primary-soft text-primary-text",
        AVATAR_SIZE_CLASSES[size].box,
      )}
    >
      <Bookmark aria-hidden="true" className="size-1/2" />
    </span>
  );
}

/** The picture of the other person in a direct chat. */
export function DirectChatAvatar({ chat, title, size = "md" }: Props) {
  const { users, selfId } = usePeerWorld();
  const user = useRow(users, dmPeerId(chat, selfId));
  // A given title replaces the user's own label, also while the row is missing.
  return <UserAvatar user={user} title={title} size={size} />;
}

/** The picture that a group, channel or forum was given. */
export function ChatPhotoAvatar({
  chat,
  title,
  size = "md",
  className,
}: Props & { className?: string }) {
  const url = useMediaUrl(uuidToString(chat.avatarFileId), { bucket: "avatar" });
  // The colour is hashed from the chat's id, so renaming a chat keeps it; the title is hashed only
  // when there is no id.
  return (
    <Avatar
      url={url}
      title={title}
      size={size}
      className={className}
      fallbackColor={peerColorVar(uuidToString(chat.id) ?? title)}
    />
  );
}
