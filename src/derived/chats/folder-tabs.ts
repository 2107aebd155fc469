/*
 * Makes the tabs above or beside the chat list: all chats, the user's own folders, then contacts
 * and archive. A generator reads rows, folders and preferences and yields finished tabs, and one
 * derived value per client collects them. As each run makes new objects, the tabs are compared by
 * content to keep the old list when nothing shown has changed.
 */
import type { Folder } from "@proto/ulmera/v1/domain/chat_pb";
import type { ClientStores, UlmeraClient } from "@/client/current-client";
import { translate } from "@/i18n/i18n";
import { derived } from "@/lib/store/derived";
import type { Readable } from "@/lib/store/value-store";
import { uuidToString } from "@/schema/ids";
import { perClient } from "../per-client";
import { chatRow, folderRows } from "./chat-list";
import {
  ALL_FOLDER_ID,
  ARCHIVE_FOLDER_ID,
  type ChatListRow,
  CONTACTS_FOLDER_ID,
} from "./chat-list-row";
import { folderUiPrefs } from "./folder-prefs";

/** A part of the chat list that the user can turn to. */
export type FolderTab = {
  /**
   * Null for all chats, otherwise the key of a folder or one of the two fixed names; `folderRows`
   * takes the same values.
   */
  readonly id: string | null;
  readonly title: string;
  readonly emoji?: string;
  /** Messages that wait in its chats, muted ones too. */
  readonly unreadCount: number;
};

/** The user's own folders, as they ordered them. */
export const foldersInOrder = ({ folders }: Pick<ClientStores, "folders">): [string, Folder][] =>
  [...folders.entries()].sort(([, a], [, b]) => a.ord - b.ord);

const unreadIn = (rows: Iterable<ChatListRow | null>): number => {
  let count = 0;
  // A null row is a chat that the user isn't in, and counts as 0.
  for (const row of rows) count += row?.unreadCount ?? 0;
  return count;
};

function* tabsOf(client: Pick<UlmeraClient, "stores">): Generator<FolderTab> {
  const rowsIn = (folderId: string | null) => folderRows(client, folderId).get();
  yield {
    id: ALL_FOLDER_ID,
    title: translate("ulmera.left.chatFolders.allChats"),
    unreadCount: unreadIn(rowsIn(ALL_FOLDER_ID)),
  };
  for (const [id, { title, emoji, chatIds }] of foldersInOrder(client.stores)) {
    // Looks up each chat by itself, because `folderRows` leaves archived ones out: chats with 2
    // and 3 unread, the second archived, make 5 here. An own folder gets its tab even when it is
    // empty.
    const rows = chatIds.map((chatId) => chatRow(client, uuidToString(chatId) ?? "").get());
    yield { id, title, emoji, unreadCount: unreadIn(rows) };
  }
  const { archiveHidden, contactsHidden } = folderUiPrefs.get();
  for (const [id, name, isHidden] of [
    [CONTACTS_FOLDER_ID, "contacts", contactsHidden],
    [ARCHIVE_FOLDER_ID, "archive", archiveHidden],
  ] as const) {
    // A hidden list is treated as an empty one, so the one check on the length leaves out both.
    const rows = isHidden ? [] : rowsIn(id);
    const title = translate(`ulmera.left.chatFolders.${name}`);
    if (rows.length > 0) yield { id, title, unreadCount: unreadIn(rows) };
  }
}

/**
 * `b` may be undefined, but an `id` never is, so the first comparison already fails then and the
 * rest can read `b`.
 */
const isSameTab = (a: FolderTab, b: FolderTab | undefined) =>
  a.id === b?.id && a.title === b.title && a.emoji === b.emoji && a.unreadCount === b.unreadCount;

/** What the chat list is parted into: all chats first, what is empty or hidden left out. */
export const folderTabs = perClient(
  (stores): Readable<readonly FolderTab[]> =>
    derived(
      () => [...tabsOf({ stores })],
      (before, now) =>
        before.length === now.length && before.every((tab, index) => isSameTab(tab, now[index])),
    ),
);
