import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { ulmera } from "@/client/current-client";
import { activeCallSessionStore } from "@/derived/calls/call-session";
import { uuidToString } from "@/schema/ids";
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

/** Whether the user is in the call of a chat, or of a forum's topic. */
function isCallOf(chatId: string): boolean {
  const callChatId = activeCallSessionStore.get()?.chatId ?? null;
  const parentId = ulmera().stores.chats.get(callChatId ?? "")?.parentChatId;
  return callChatId === chatId || uuidToString(parentId) === chatId;
}

/** The user leaves or deletes a chat: it goes at once, and is back if that was refused. */
export async function closeWhile(chatId: string, leaving: Promise<unknown>): Promise<void> {
  const { selectedChatId, forumId } = navigationState.get();
  // Else it would go on for a moment, and end as if somebody had taken the user out of it.
  if (isCallOf(chatId)) leaveCall({ chatId });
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
