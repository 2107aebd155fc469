import type { ClientWork } from "@/client/tasks/client-work";
import { callStateStore } from "@/derived/calls/call-session";
import { ensureRolesLoaded } from "@/derived/chats/participants";

/** Whoever joins from outside the chat sees people's roles as well. */
export const loadCallRoles: ClientWork = (client) => {
  const load = () => ensureRolesLoaded(client, callStateStore.get().activeSession?.chatId ?? "");
  load();
  return callStateStore.listen(load);
};
