import { ulmeraOrNull } from "@/client/current-client";
import { SingleFlight } from "@/lib/single-flight";

const loads = new SingleFlight<unknown>();

/**
 * Loads all events of a chat unless the client has them, and keeps them by itself from then on.
 * Resolves with what went wrong; null when nothing did.
 */
export async function ensureChatEvents(chatId: string): Promise<unknown> {
  const client = ulmeraOrNull();
  if (!client || client.stores.listedEvents.has(chatId)) return null;
  return loads.run(chatId, () =>
    client.events.listChatEvents(chatId).then(
      () => null,
      (error: unknown) => error,
    ),
  );
}

/** The next user's events are others. */
export const forgetChatEvents = (): void => loads.forget();
