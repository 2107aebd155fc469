import type { ClientWork } from "@/client/tasks/client-work";
import { callStateStore } from "@/derived/calls/call-session";
import { ensureRolesLoaded } from "@/derived/chats/participants";
import { communityIdOf } from "@/derived/chats/permissions";

/** Whoever joins from outside the chat sees people's roles as well. */
export const loadCallRoles: ClientWork = (client) => {
  const { chats, stores } = client;
  let shownId: string | null = null;
  const show = (chatId: string | null) => {
    const communityId = communityIdOf(stores.chats.get(chatId ?? ""));
    if (communityId === shownId) return;
    // What fails is tried again by the sync itself.
    if (communityId) chats.show(communityId).catch(() => {});
    if (shownId) chats.hide(shownId).catch(() => {});
    shownId = communityId;
    if (chatId) ensureRolesLoaded(client, chatId);
  };
  const follow = () => show(callStateStore.get().activeSession?.chatId ?? null);
  follow();
  const stop = callStateStore.listen(follow);
  return () => {
    stop();
    show(null);
  };
};
