import { PersistedValue, textList } from "@/lib/store/persisted-value";

const mostRecentChats = 20;

/** The chats opened last, the newest first. Each tab has its own list; the last one written stays. */
export const recentChatIds = new PersistedValue("ulmera:recent-chats", textList, {
  followsTabs: false,
});

export function pushRecentChat(chatId: string): void {
  const others = recentChatIds.get().filter((id) => id !== chatId);
  recentChatIds.set([chatId, ...others].slice(0, mostRecentChats));
}

export const clearRecentChats = (): void => recentChatIds.set([]);
