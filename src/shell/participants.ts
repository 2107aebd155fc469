import type { UlmeraClient } from "@/client/current-client";

const firstMembers = 100;

/** By client, since what one user has loaded says nothing about the next: the chats asked for. */
const askedChats = new WeakMap<UlmeraClient, Set<string>>();

/** Loads the first members of a chat, once, unless the client has some already. */
export async function ensureParticipantsLoaded(
  client: UlmeraClient,
  chatId: string,
  limit = firstMembers,
): Promise<void> {
  const asked = askedChats.get(client) ?? new Set();
  askedChats.set(client, asked);
  if (asked.has(chatId) || client.stores.participants.has(chatId)) return;
  asked.add(chatId);
  try {
    await client.chats.listParticipants(chatId, undefined, limit);
  } catch {
    // Whoever needs them next asks again.
    asked.delete(chatId);
  }
}
