import { ulmeraOrNull } from "@/client/current-client";
import type { ClientWork } from "@/client/tasks/client-work";
import { changeNavigation, navigationState } from "./navigation-state";
import { fitsBesideChat } from "./panel-room";
import { closeUserPeek } from "./peeks";
import { pushRecentChat } from "./recent-chats";
import { clearRightPanel, rightPanel } from "./right-panel";

/** Tells the client which chat is on screen. */
function showInstead(previousId: string | null, chatId: string | null): void {
  const client = ulmeraOrNull();
  if (!client || chatId === previousId) return;
  // Without a line the client catches up by itself.
  if (previousId !== null) client.chats.hide(previousId).catch(() => {});
  if (chatId !== null) client.chats.show(chatId).catch(() => {});
}

/**
 * An info panel goes along to the next chat, unless it would hide it; the others belong to theirs.
 */
function movePanel(chatId: string | null): void {
  const panel = rightPanel.get();
  if (!panel || panel.chatId === chatId) return;
  const goesAlong = panel.kind === "info" && chatId !== null && fitsBesideChat();
  if (goesAlong) rightPanel.set({ kind: "info", chatId });
  else clearRightPanel();
}

/** Shows a chat in the main column, or none. */
export function selectChat(chatId: string | null): void {
  const { selectedChatId, navHighlightKey } = navigationState.get();
  if (chatId !== null) pushRecentChat(chatId);
  showInstead(selectedChatId, chatId);
  movePanel(chatId);
  if (chatId !== null) closeUserPeek();
  changeNavigation({
    selectedChatId: chatId,
    // Whoever leaves a chat by keyboard sees where they are in the list.
    navHighlightKey: chatId ?? navHighlightKey ?? selectedChatId,
    isHubOpen: false,
  });
}

/** Home: nothing selected, nothing searched, nobody looked at. */
export function openHub(): void {
  showInstead(navigationState.get().selectedChatId, null);
  closeUserPeek();
  changeNavigation({
    content: "chats",
    forumId: null,
    selectedChatId: null,
    searchQuery: "",
    searchScopeChatId: null,
    navHighlightKey: null,
    isHubOpen: true,
  });
  clearRightPanel();
}

/** A client that comes while a chat is on screen has to know of it. */
export const keepSelectedChatShown: ClientWork = ({ chats }) => {
  const { selectedChatId } = navigationState.get();
  if (selectedChatId !== null) chats.show(selectedChatId).catch(() => {});
  return () => {};
};
