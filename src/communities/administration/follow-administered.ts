import type { ClientWork } from "@/client/tasks/client-work";
import { ensureParticipantsLoaded, memberPages } from "@/derived/chats/participants";
import { communityIdOf } from "@/derived/chats/permissions";
import { isSameList } from "@/lib/same";
import { derived } from "@/lib/store/derived";
import { peerSettingsChatIdAtom } from "@/shell/navigation/navigation-state";

/**
 * Roles, links and policies come with a chat that is on screen. The one being administered need not
 * be open otherwise: a forum never is, and a link leads to the settings of any chat.
 */
export const followAdministered: ClientWork = (client) => {
  const { chats, stores } = client;
  const wanted = derived(() => {
    const chatId = peerSettingsChatIdAtom.get();
    if (!chatId) return [];
    return [...new Set([communityIdOf(stores.chats.get(chatId)) ?? chatId, chatId])];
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
