import { ulmeraOrNull } from "@/client/current-client";

const loads = new Map<string, Promise<void>>();

/** Loads all events of a chat once; whoever asks shares the load. After a failure it is tried anew. */
export function ensureChatEvents(chatId: string): Promise<void> {
  const known = loads.get(chatId);
  const client = ulmeraOrNull();
  if (known || !client) return known ?? Promise.resolve();
  const load = client.events.listChatEvents(chatId).then(
    () => {},
    () => {
      if (loads.get(chatId) === load) loads.delete(chatId);
    },
  );
  loads.set(chatId, load);
  return load;
}

/** The next user's events are others. */
export const forgetChatEvents = (): void => loads.clear();
