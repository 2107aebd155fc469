import type { ClientWork } from "@/client/tasks/client-work";
import { ensureParticipantsLoaded, memberPages } from "@/derived/chats/participants";
import { isSameList } from "@/lib/same";
import { derived } from "@/lib/store/derived";
import { uuidToString } from "@/schema/ids";
import { navigationState, peerSettingsChatIdAtom } from "@/shell/navigation/navigation-state";

/**
 * Roles, and with them the user's rights, come with a chat that is on screen. Those of a topic are its
 * forum's, which never is, and a link leads to the settings of any chat.
 */
export const followCommunities: ClientWork = (client) => {
  const { chats, stores } = client;
  const forumOf = (topicId: string | null) =>
    uuidToString(stores.chats.get(topicId ?? "")?.parentChatId);
  const wanted = derived(() => {
    const { peerSettingsChatId, selectedChatId, forumId } = navigationState.get();
    const ids = [peerSettingsChatId, forumOf(peerSettingsChatId), forumOf(selectedChatId), forumId];
    return [...new Set(ids)].filter((id): id is string => id !== null && stores.chats.has(id));
  }, isSameList);
  let shown: readonly string[] = [];
  const show = (ids: readonly string[]) => {
    const before = shown;
    shown = ids;
    // What fails is tried again by the sync itself.
    for (const id of ids) chats.show(id).catch(() => {});
    for (const id of before) chats.hide(id).catch(() => {});
  };
  /** Also whoever is let in again while the settings are open sees the members. */
  const unlisted = derived(() => {
    const chatId = peerSettingsChatIdAtom.get();
    return chatId && stores.chats.has(chatId) && !memberPages(client).has(chatId) ? chatId : null;
  });
  const list = () => {
    const chatId = unlisted.get();
    if (chatId) void ensureParticipantsLoaded(client, chatId);
  };
  show(wanted.get());
  list();
  const stops = [wanted.listen(() => show(wanted.get())), unlisted.listen(list)];
  return () => {
    for (const stop of stops) stop();
    show([]);
  };
};
