import { ValueStore } from "@/lib/store/value-store";

const storageKey = "ulmera:recent-chats";
const mostRecentChats = 20;

function readIds(): readonly string[] {
  try {
    const ids: unknown = JSON.parse(localStorage.getItem(storageKey) ?? "[]");
    return Array.isArray(ids) ? ids.filter((id) => typeof id === "string") : [];
  } catch {
    return [];
  }
}

/** The chats opened last, the newest first. Each tab has its own list; the last one written stays. */
export const recentChatIds = new ValueStore(readIds());

recentChatIds.listen((ids) => {
  try {
    if (ids.length === 0) localStorage.removeItem(storageKey);
    else localStorage.setItem(storageKey, JSON.stringify(ids));
  } catch {
    // Storage is full or switched off: the list lasts until the page is closed.
  }
});

export function pushRecentChat(chatId: string): void {
  const others = recentChatIds.get().filter((id) => id !== chatId);
  recentChatIds.set([chatId, ...others].slice(0, mostRecentChats));
}

export const clearRecentChats = (): void => recentChatIds.set([]);
