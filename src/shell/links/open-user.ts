import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { User, UserRelation } from "@proto/ulmera/v1/domain/user_pb";
import { toast } from "sonner";
import { ulmera } from "@/client/current-client";
import { dmRelations, setDmRelation } from "@/derived/people/dm-relations";
import { translate } from "@/i18n/i18n";
import { dmPeerId } from "@/text/chat-names";
import { toastError } from "@/ui/overlays/toast-error";
import { setNavHighlight } from "../navigation/navigation-state";
import { closeChatPeek, openUserPeek } from "../navigation/peeks";
import { selectChat } from "../navigation/select-chat";

/** What came of following a link or opening a person. */
export type OpenOutcome = "navigated" | "failed";

function findChat(isWanted: (chat: Chat) => boolean): string | null {
  for (const [chatId, chat] of ulmera().stores.chats.entries()) if (isWanted(chat)) return chatId;
  return null;
}

export function findDirectChatWith(userId: string): string | null {
  const selfId = ulmera().stores.selfId.get();
  return findChat((chat) => dmPeerId(chat, selfId) === userId);
}

/**
 * Opens whatever stands for a person: the saved messages for the users themselves, their chat, or the
 * person's preview. The record is for people whom the client doesn't know yet.
 */
export function openUser(userId: string, relation?: UserRelation, user?: User): OpenOutcome {
  const { stores } = ulmera();
  if (userId === stores.selfId.get()) {
    const savedId = findChat(({ kind }) => kind === ChatKind.SAVED);
    if (savedId !== null) {
      closeChatPeek();
      selectChat(savedId);
    }
    return "navigated";
  }
  const chatId = findDirectChatWith(userId);
  if (chatId !== null) {
    selectChat(chatId);
    return "navigated";
  }
  setDmRelation(userId, relation);
  const known = stores.users.get(userId) ?? user;
  if (!known) return "failed";
  selectChat(null);
  setNavHighlight(null);
  openUserPeek(known, relation ?? dmRelations.get(userId));
  return "navigated";
}

/** Opens the chat with a person, or asks them for one; says what came of it. */
export async function requestDirectChat(
  userId: string,
  name: string,
): Promise<OpenOutcome | "requested"> {
  const knownId = findDirectChatWith(userId);
  if (knownId !== null) {
    selectChat(knownId);
    return "navigated";
  }
  try {
    const { chatId, invite } = await ulmera().invites.requestDm(userId);
    if (chatId) selectChat(chatId);
    if (chatId || !invite) return "navigated";
    toast.success(translate("ulmera.left.contacts.dmRequested", { name }));
    return "requested";
  } catch (error) {
    toastError("ulmera.left.contacts.dmFailed", error, { name });
    return "failed";
  }
}
