import { type Chat, ChatKind, ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import type { ClientStores } from "@/client/current-client";
import type { ChatListRow } from "@/derived/chats/chat-list-row";
import { chatPermissions } from "@/derived/chats/permissions";
import { uuidToString } from "@/schema/ids";
import { holdsSought } from "@/text/holds-sought";

/** While nobody knows the roles of a chat, the service decides. */
export function hasChatRight(
  { id }: Chat,
  right: ChatPermission,
  { chatRoles }: Pick<ClientStores, "chatRoles">,
): boolean {
  const chatId = uuidToString(id);
  if (chatId === null) return true;
  const { isOwner, can } = chatPermissions(chatId).get();
  return isOwner || !chatRoles.has(chatId) || can(right);
}

/**
 * Everybody writes to groups and people; where they may not, the service says so. Only behind a
 * deleted account nobody is left who would read it.
 */
export const canPostTo = (
  { chat, peerUser }: Pick<ChatListRow, "chat" | "peerUser">,
  stores: Pick<ClientStores, "chatRoles">,
): boolean =>
  chat.kind === ChatKind.CHANNEL
    ? hasChatRight(chat, ChatPermission.POST_MESSAGES, stores)
    : !peerUser?.deleted;

/** The topics of a forum that the user can write to, by title. */
export function forumTopicTargets(
  forum: Chat,
  stores: Pick<ClientStores, "chats" | "chatRoles">,
): readonly Chat[] {
  const forumId = uuidToString(forum.id);
  const seesAll = hasChatRight(forum, ChatPermission.MANAGE_TOPICS, stores);
  return [...stores.chats.values()]
    .filter(
      ({ kind, parentChatId, timelineId, isClosed, isHidden }) =>
        kind === ChatKind.TOPIC &&
        timelineId !== undefined &&
        uuidToString(parentChatId) === forumId &&
        (seesAll || !(isClosed || isHidden)),
    )
    .sort((a, b) => a.title.localeCompare(b.title));
}

export const titleMatches = (title: string, query: string): boolean =>
  holdsSought(title, query.trim());
