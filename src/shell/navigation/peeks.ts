import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import type { User, UserRelation } from "@proto/ulmera/v1/domain/user_pb";
import { ulmeraOrNull } from "@/client/current-client";
import { useDerived } from "@/lib/store/hooks";
import { ValueStore } from "@/lib/store/value-store";
import { uuidToString } from "@/schema/ids";

export type UserPeek = {
  readonly user: User;
  /** What the user may do with this person, if the service said so. */
  readonly relation?: UserRelation;
};

/** A person in the main column with whom there is no chat yet. */
export const userPeek = new ValueStore<UserPeek | null>(null);
/** A chat that the user sees without belonging to it. */
export const chatPeek = new ValueStore<Chat | null>(null);

export const closeUserPeek = (): void => userPeek.set(null);
export const closeChatPeek = (): void => chatPeek.set(null);

export function openUserPeek(user: User, relation?: UserRelation): void {
  closeChatPeek();
  userPeek.set({ user, relation });
}

export function openChatPeek(chat: Chat): void {
  closeUserPeek();
  chatPeek.set(chat);
}

/** The chat's record when it is only looked at: the client's tables have none then. */
export function peekedChatFor(chatId: string | null): Chat | null {
  const chat = chatPeek.get();
  return chatId !== null && uuidToString(chat?.id) === chatId ? chat : null;
}

/** A chat on screen, whether the user belongs to it or only looks at it. */
export const shownChat = (chatId: string | null): Chat | undefined =>
  (chatId === null ? undefined : ulmeraOrNull()?.stores.chats.get(chatId)) ??
  peekedChatFor(chatId) ??
  undefined;

export const useShownChat = (chatId: string | null): Chat | undefined =>
  useDerived(() => shownChat(chatId), [chatId]);
