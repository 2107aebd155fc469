/*
 * Follows one chat by its id and derives its title, which is empty while the table has no such
 * chat.
 */
import { ulmera } from "@/client/current-client";
import { useDerived, useRow } from "@/lib/store/hooks";
import { chatTitle } from "@/text/chat-names";

export function useChatAndTitle(chatId: string) {
  const { chats, users, selfId } = ulmera().stores;
  const chat = useRow(chats, chatId);
  const title = useDerived(
    () => (chat ? chatTitle(chat, users, selfId.get()) : ""),
    [chat, users, selfId],
  );
  return { chat, title };
}
