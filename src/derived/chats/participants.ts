import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { UlmeraClient } from "@/client/current-client";
import { TableStore } from "@/lib/store/table-store";
import { perClient } from "../per-client";
import { communityIdOf } from "./permissions";

const pageSize = 100;

/** What is known of the members that aren't loaded yet. */
export type MemberPages = {
  /** Asks for the next page; null when there is none. */
  readonly cursor: Uint8Array | null;
  readonly loading: boolean;
  /** The last page didn't come. It can be asked for again, but not by itself. */
  readonly hasFailed?: boolean;
};

/**
 * By chat whose members were asked for since it belongs to the user. Rows that are there already say
 * nothing: those who wrote the last messages come with them.
 */
export const memberPages = perClient(({ chats }) => {
  const pages = new TableStore<MemberPages>();
  chats.listen((chatId) => {
    if (chatId === undefined) pages.clear();
    else if (!chats.has(chatId)) pages.delKey(chatId);
  });
  return pages;
});

async function loadPage(client: UlmeraClient, chatId: string, cursor?: Uint8Array): Promise<void> {
  const pages = memberPages(client);
  const asked: MemberPages = { cursor: cursor ?? null, loading: true };
  pages.setKey(chatId, asked);
  const finish = (now: MemberPages) => {
    // Else the chat was left meanwhile, or its list begun anew.
    if (pages.get(chatId) === asked) pages.setKey(chatId, now);
  };
  try {
    const { page } = await client.chats.listParticipants(chatId, cursor, pageSize);
    finish({ cursor: page?.nextCursor.length ? page.nextCursor : null, loading: false });
  } catch (error) {
    finish({ cursor: cursor ?? null, loading: false, hasFailed: true });
    throw error;
  }
}

/** Loads the first members of a chat, once. What didn't come is asked for again by whoever needs it next. */
export async function ensureParticipantsLoaded(
  client: UlmeraClient,
  chatId: string,
): Promise<void> {
  const { hasFailed, cursor = null } = memberPages(client).get(chatId) ?? { hasFailed: true };
  if (hasFailed) await loadPage(client, chatId, cursor ?? undefined).catch(() => {});
}

/**
 * The names of people in a group show their roles, which only the list of its members tells: that of
 * this chat. Null where names stand alone.
 */
export function rolesListOf({ stores }: UlmeraClient, chatId: string): string | null {
  const chat = stores.chats.get(chatId);
  const isGroup = chat?.kind === ChatKind.GROUP || chat?.kind === ChatKind.TOPIC;
  return isGroup ? communityIdOf(chat) : null;
}

export function ensureRolesLoaded(client: UlmeraClient, chatId: string): void {
  const listId = rolesListOf(client, chatId);
  if (listId) void ensureParticipantsLoaded(client, listId);
}

/** Begins the list of members anew. */
export const reloadParticipants = (client: UlmeraClient, chatId: string): Promise<void> =>
  loadPage(client, chatId);

/** Loads the next members, if there are more and none are on their way. */
export async function loadMoreParticipants(client: UlmeraClient, chatId: string): Promise<void> {
  const { cursor, loading, hasFailed } = memberPages(client).get(chatId) ?? {};
  if (!loading && (cursor || hasFailed)) await loadPage(client, chatId, cursor ?? undefined);
}
