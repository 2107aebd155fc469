import type { ClientWork } from "@/client/tasks/client-work";
import { ensureRolesLoaded, rolesListOf } from "@/derived/chats/participants";
import { pinnedByTimeline } from "@/derived/messages/pinned";
import { uuidToString } from "@/schema/ids";
import { nextChatId } from "@/shell/navigation/next-chat";
import { loadPinnedMessages } from "./pins";

/** Whoever only passes over a chat opens another one. */
const passingMs = 40;

/** Loads what stands around the messages of a chat while somebody is about to press it. */
export const loadNextChat: ClientWork = (client) => {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const load = () => {
    const chatId = nextChatId.get();
    const timelineId = uuidToString(client.stores.chats.get(chatId ?? "")?.timelineId);
    if (chatId === null || timelineId === null) return;
    if (!pinnedByTimeline.has(timelineId)) void loadPinnedMessages(client, timelineId);
    ensureRolesLoaded(client, chatId);
    // What the roles are called and look like comes with the state of their chat.
    const ruledId = rolesListOf(client, chatId);
    const { chats, chatRoles } = client.stores;
    if (ruledId !== null && chats.has(ruledId) && !chatRoles.has(ruledId)) {
      client.openChat(ruledId).catch(() => {});
    }
  };
  const stopListening = nextChatId.listen(() => {
    clearTimeout(timer);
    timer = setTimeout(load, passingMs);
  });
  return () => {
    clearTimeout(timer);
    stopListening();
  };
};
