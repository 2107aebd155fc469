/*
 * Builds the list of chats to choose from when planning an event. It walks through the chats in
 * the store, keeps those in the agenda's manageable set, and drops saved messages, forums and
 * direct chats whose peer is deleted. Lists are compared by id and label, so a change elsewhere in
 * a chat doesn't count as a new list.
 */
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { ulmera } from "@/client/current-client";
import { useDerived } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { chatTitle, dmPeerId } from "@/text/chat-names";
import { agendaManageableChatIds } from "./agenda";

export type EventChatOption = { readonly id: string; readonly label: string };

/** The chats in which the user may plan events; none before the agenda is loaded. */
export function useEventChatOptions(): readonly EventChatOption[] {
  const { chats, users, selfId } = ulmera().stores;
  return useDerived(
    () => {
      const manageable = agendaManageableChatIds.get();
      if (!manageable) return [];
      // flatMap filters and maps at once: an empty list leaves a chat out, an object adds one
      // option.
      return [...chats.entries()].flatMap(([id, chat]) => {
        const isPlace = chat.kind !== ChatKind.SAVED && chat.kind !== ChatKind.FORUM;
        if (!isPlace || !manageable.has(id)) return [];
        // Nobody would come.
        if (users.get(dmPeerId(chat, selfId.get()) ?? "")?.deleted) return [];
        const title = chatTitle(chat, users, selfId.get());
        const forumId = chat.kind === ChatKind.TOPIC ? uuidToString(chat.parentChatId) : null;
        // Only a topic can have a forum here. If its forum isn't in the store, the topic goes by
        // its own title alone.
        const forum = chats.get(forumId ?? "");
        return { id, label: forum ? `${forum.title} › ${title}` : title };
      });
    },
    [chats, users, selfId],
    (before, now) =>
      before.length === now.length &&
      now.every(({ id, label }, at) => before[at]?.id === id && before[at].label === label),
  );
}
