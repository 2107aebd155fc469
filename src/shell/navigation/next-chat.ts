import { ValueStore } from "@/lib/store/value-store";

/** The chat of the list that the pointer came to last: perhaps the next one that somebody opens. */
export const nextChatId = new ValueStore<string | null>(null);

export const expectChat = (chatId: string): void => nextChatId.set(chatId);
