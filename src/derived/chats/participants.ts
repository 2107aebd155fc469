import type { UlmeraClient } from "@/client/current-client";

const firstMembers = 100;

/** By client, since what one user has loaded says nothing about the next. */
const listedChats = new WeakMap<UlmeraClient, Set<string>>();

/** The chats whose first members this client has asked for since it belongs to them. */
function listedBy(client: UlmeraClient): Set<string> {
  const known = listedChats.get(client);
  if (known) return known;
  const listed = new Set<string>();
  listedChats.set(client, listed);
  const { chats } = client.stores;
  chats.listen((chatId) => {
    if (chatId === undefined) listed.clear();
    else if (!chats.has(chatId)) listed.delete(chatId);
  });
  return listed;
}

/**
 * Loads the first members of a chat, once. Rows that are there already say nothing: those who wrote
 * the last messages come with them.
 */
export async function ensureParticipantsLoaded(
  client: UlmeraClient,
  chatId: string,
  limit = firstMembers,
): Promise<void> {
  const listed = listedBy(client);
  if (listed.has(chatId)) return;
  listed.add(chatId);
  try {
    await client.chats.listParticipants(chatId, undefined, limit);
  } catch {
    // Whoever needs them next asks again.
    listed.delete(chatId);
  }
}
