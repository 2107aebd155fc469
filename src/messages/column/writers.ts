import type { ClientWork } from "@/client/tasks/client-work";
import { placeOf } from "@/client/world/members";
import { loadMoreParticipants, memberPages, rolesListOf } from "@/derived/chats/participants";
import { derived } from "@/lib/store/derived";
import { uuidToString } from "@/schema/ids";
import { selectedChatIdAtom } from "@/shell/navigation/navigation-state";
import { shownTimelineId } from "./opening";

/** Further back nobody looks: in a crowd of thousands a few roles aren't worth all those requests. */
const mostMembers = 2000;

/**
 * Opening a group loads the first of its members, whose roles stand beside their names. This goes on
 * until everybody who wrote what is shown has come.
 */
export const loadWriters: ClientWork = (client) => {
  const { stores } = client;
  const listId = derived(() => rolesListOf(client, selectedChatIdAtom.get() ?? ""));
  /** The page that is worth asking for. */
  const wanted = derived(() => {
    const chatId = listId.get();
    const { cursor, loading, hasFailed } = memberPages(client).get(chatId ?? "") ?? {};
    if (!chatId || !cursor || loading || hasFailed || !stores.chatRoles.get(chatId)?.length) {
      return null;
    }
    const members = stores.participants.get(chatId) ?? [];
    const { messages = [] } = stores.windows.get(shownTimelineId.get() ?? "") ?? {};
    const isMissing = messages.some(({ senderUserId, action }) => {
      const writerId = action ? null : uuidToString(senderUserId);
      return writerId !== null && placeOf(members, writerId) < 0;
    });
    return isMissing && members.length < mostMembers ? cursor : null;
  });
  const load = () => {
    const chatId = listId.get();
    // What fails is asked for again when the group is opened the next time.
    if (chatId && wanted.get()) loadMoreParticipants(client, chatId).catch(() => {});
  };
  load();
  return wanted.listen(load);
};
