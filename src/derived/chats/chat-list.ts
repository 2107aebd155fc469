import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { ClientStores, UlmeraClient } from "@/client/current-client";
import { type Derived, derived } from "@/lib/store/derived";
import { useValue } from "@/lib/store/hooks";
import type { Readable } from "@/lib/store/value-store";
import { uuidToString } from "@/schema/ids";
import { derivedByKey, perClient } from "../per-client";
import {
  ARCHIVE_FOLDER_ID,
  type ChatListRow,
  CONTACTS_FOLDER_ID,
  chatRowEquals,
} from "./chat-list-row";
import { chatRowOf } from "./chat-row";

const areSameItems = <Item>(before: readonly Item[], now: readonly Item[]): boolean =>
  before.length === now.length && before.every((item, index) => item === now[index]);

const byActivity = (a: ChatListRow, b: ChatListRow) => b.lastAtMs - a.lastAtMs;

/** A place in the list; `row` is what stood there when it was last sorted. */
type Entry = {
  readonly source: Derived<ChatListRow | null>;
  /** In the table, which decides between equals. */
  readonly place: number;
  row: ChatListRow | null;
};

/** Pinned ones first, the last pinned on top; then the others by what happened last. */
function byRank({ row: a, place: placeOfA }: Entry, { row: b, place: placeOfB }: Entry): number {
  const inTable = placeOfA - placeOfB;
  if (!a || !b) return Number(!a) - Number(!b) || inTable;
  if (a.pinnedAtMs === null && b.pinnedAtMs === null) return byActivity(a, b) || inTable;
  if (a.pinnedAtMs === null || b.pinnedAtMs === null) return a.pinnedAtMs === null ? 1 : -1;
  return b.pinnedAtMs - a.pinnedAtMs || inTable;
}

/** By forum: its visible topics, in the order of the table. */
function topicIdsByForum({ chats }: ClientStores): ReadonlyMap<string, readonly string[]> {
  const byForum = new Map<string, string[]>();
  for (const [chatId, { kind, isHidden, parentChatId }] of chats.entries()) {
    if (kind !== ChatKind.TOPIC || isHidden) continue;
    const forumId = uuidToString(parentChatId);
    if (forumId === null) continue;
    const topicIds = byForum.get(forumId) ?? [];
    topicIds.push(chatId);
    byForum.set(forumId, topicIds);
  }
  return byForum;
}

const noTopics: readonly string[] = [];
const noRows: readonly ChatListRow[] = [];

function makeChatList(stores: ClientStores) {
  const topicIds = derived(() => topicIdsByForum(stores));
  const topicIdsOf = derivedByKey(
    (forumId) => topicIds.get().get(forumId) ?? noTopics,
    areSameItems,
  );
  const topicRowsOf = (forumId: string) =>
    topicIdsOf(forumId)
      .get()
      .flatMap((topicId) => rowsOfUser.get()(topicId).get() ?? [])
      .sort(byActivity);
  /** Each row speaks of the user, but thousands that watch for another one would cost too much. */
  const rowsOfUser: Derived<(chatId: string) => Derived<ChatListRow | null>> = derived(() => {
    const selfId = stores.selfId.get();
    return derivedByKey((chatId) => chatRowOf(chatId, stores, selfId, topicRowsOf), chatRowEquals);
  });
  const rowOf = derivedByKey((chatId) => rowsOfUser.get()(chatId).get());
  const entries = derived(() => {
    const sourceOf = rowsOfUser.get();
    const inTable = [...stores.chats.keys()].map(
      (chatId, place): Entry => ({ source: sourceOf(chatId), place, row: null }),
    );
    return { inTable, sorted: [...inTable] };
  });
  const rows = derived(() => {
    const { inTable, sorted } = entries.get();
    for (const entry of inTable) entry.row = entry.source.get();
    // From the last order it is a short way to the next.
    sorted.sort(byRank);
    const all: ChatListRow[] = [];
    for (const { row } of sorted) if (row) all.push(row);
    return all;
  }, areSameItems);
  const rowsIn = derivedByKey((folderId) => {
    const folder = stores.folders.get(folderId);
    const chatIds = folder && new Set(folder.chatIds.map(uuidToString));
    return rows.get().filter((row) => isInFolder(row, folderId, chatIds));
  }, areSameItems);
  const topicsIn = derivedByKey((forumId) => {
    const topicIds = new Set(topicIdsOf(forumId).get());
    return topicIds.size === 0 ? noRows : rows.get().filter(({ chatId }) => topicIds.has(chatId));
  }, areSameItems);
  return { rows, rowOf, rowsIn, topicsIn };
}

/** `chatIds` are those of the user's folder, if it is one and still there. */
function isInFolder(
  { chat, chatId, isArchived, isContact }: ChatListRow,
  folderId: string,
  chatIds: ReadonlySet<string | null> | undefined,
): boolean {
  if (chat.kind === ChatKind.TOPIC || uuidToString(chat.parentChatId) !== null) return false;
  if (isArchived || folderId === ARCHIVE_FOLDER_ID)
    return isArchived && folderId === ARCHIVE_FOLDER_ID;
  if (folderId === CONTACTS_FOLDER_ID) return isContact;
  return !chatIds || chatIds.has(chatId);
}

const chatListOf = perClient(makeChatList);

type Client = Pick<UlmeraClient, "stores">;
type Rows = Readable<readonly ChatListRow[]>;

/** All chats of the user, topics too, in the order in which lists show them. */
export const chatListRows = (client: Client): Rows => chatListOf(client).rows;

/** The row of one chat; null for one that the user isn't in. */
export const chatRow = (client: Client, chatId: string): Readable<ChatListRow | null> =>
  chatListOf(client).rowOf(chatId);

/** What stands in a folder of the user, or in one of the lists that aren't folders. */
export const folderRows = (client: Client, folderId: string | null): Rows =>
  chatListOf(client).rowsIn(folderId ?? "");

/** The visible topics of a forum. */
export const forumTopicRows = (client: Client, forumId: string | null): Rows =>
  chatListOf(client).topicsIn(forumId ?? "");

export const useFolderRows = (client: Client, folderId: string | null): readonly ChatListRow[] =>
  useValue(folderRows(client, folderId));

export const useForumTopicRows = (client: Client, forumId: string | null): readonly ChatListRow[] =>
  useValue(forumTopicRows(client, forumId));
