import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { ulmera } from "@/client/current-client";
import { activeCallSessionStore, markCallLeftBySelf } from "@/derived/calls/call-session";
import { isUuid, uuidToString } from "@/schema/ids";
import { isCompactWindow } from "@/ui/overlays/window-size-class";
import {
  closeSearch,
  navigationState,
  openForumTopics,
  showChatList,
} from "../navigation/navigation-state";
import { closeUserPeek } from "../navigation/peeks";
import { selectChat } from "../navigation/select-chat";
import { leaveCall } from "../requests/calls";

/** Shows a chat that the user is in: its messages, or the topics of a forum. */
export function showOwnChat(chatId: string): void {
  if (ulmera().stores.chats.get(chatId)?.kind !== ChatKind.FORUM) {
    selectChat(chatId);
    return;
  }
  // A search would go on among the topics.
  closeSearch();
  openForumTopics(chatId);
  // On a phone the list lies below whatever else is open.
  if (isCompactWindow()) closeUserPeek();
  if (isCompactWindow() || navigationState.get().selectedChatId === chatId) selectChat(null);
}

/** Takes a chat from the screen, a forum with its topics. */
function closeChat(chatId: string): void {
  const { forumId, selectedChatId } = navigationState.get();
  const selected = ulmera().stores.chats.get(selectedChatId ?? "");
  if (selectedChatId === chatId || uuidToString(selected?.parentChatId) === chatId) {
    selectChat(null);
  }
  if (forumId === chatId) showChatList();
}

/** The call of a chat, or of a forum's topic: else it would end as if the user were thrown out. */
function leaveCallOf(chatId: string): void {
  const session = activeCallSessionStore.get();
  const callChat = ulmera().stores.chats.get(session?.chatId ?? "");
  if (!session || ![callChat?.id, callChat?.parentChatId].some((id) => isUuid(id, chatId))) return;
  markCallLeftBySelf(session.callId);
  leaveCall({ chatId });
}

/** The user leaves or deletes a chat: it goes at once, and is back if that was refused. */
export async function closeWhile(chatId: string, leaving: Promise<unknown>): Promise<void> {
  const { selectedChatId, forumId } = navigationState.get();
  leaveCallOf(chatId);
  closeChat(chatId);
  const wasOpen = navigationState.get().selectedChatId !== selectedChatId;
  try {
    await leaving;
  } catch (error) {
    const isFree = navigationState.get().selectedChatId === null;
    if (isFree && forumId === chatId) openForumTopics(chatId);
    if (isFree && wasOpen) selectChat(selectedChatId);
    throw error;
  }
}
