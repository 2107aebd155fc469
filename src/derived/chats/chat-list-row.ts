import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import type { PeerKind } from "@/text/chat-names";

/**
 * One chat as lists show it; topics have rows too. The same object for as long as nothing of it
 * changes.
 */
export type ChatListRow = {
  readonly chat: Chat;
  readonly chatId: string;
  readonly timelineId: string;
  readonly title: string;
  readonly peerKind: PeerKind;
  /** The other person of a direct chat. */
  readonly peerUser?: User;
  /** Who wrote the message that is shown; empty where that needn't be said. */
  readonly senderName: string;
  readonly messageText: string;
  readonly lastAtMs: number;
  readonly hasLastMessage: boolean;
  readonly isMuted: boolean;
  /** Any number is a pin, 0 too. */
  readonly pinnedAtMs: number | null;
  readonly isArchived: boolean;
  readonly isContact: boolean;
  readonly unreadCount: number;
  readonly unreadMentions: number;
  readonly isForum: boolean;
  /** Of a forum: the two topics that were active last. */
  readonly forumTopicsPreview: readonly Chat[];
  readonly hasDraft: boolean;
};

export const ALL_FOLDER_ID = null;
export const ARCHIVE_FOLDER_ID = "archive";
export const CONTACTS_FOLDER_ID = "contacts";

/** Lists show the same for both. Neither may be there yet. */
export function chatRowEquals(a: ChatListRow | null, b: ChatListRow | null): boolean {
  if (a === null || b === null) return a === b;
  return (
    a.chat === b.chat &&
    a.peerUser === b.peerUser &&
    a.title === b.title &&
    a.peerKind === b.peerKind &&
    a.senderName === b.senderName &&
    a.messageText === b.messageText &&
    a.lastAtMs === b.lastAtMs &&
    a.hasLastMessage === b.hasLastMessage &&
    a.isMuted === b.isMuted &&
    a.pinnedAtMs === b.pinnedAtMs &&
    a.isArchived === b.isArchived &&
    a.isContact === b.isContact &&
    a.unreadCount === b.unreadCount &&
    a.unreadMentions === b.unreadMentions &&
    a.hasDraft === b.hasDraft &&
    a.forumTopicsPreview.length === b.forumTopicsPreview.length &&
    a.forumTopicsPreview.every((topic, index) => topic === b.forumTopicsPreview[index])
  );
}
