import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { SqlValue } from "../core/database";
import { idText } from "../core/ids";
import type { Page } from "../core/paging";
import type { Transaction } from "../core/transaction";

/** What somebody typed to find a person or chat, as names and handles are stored. */
const searched = (query: string): string => query.trim().toLowerCase();
export const searchedHandle = (query: string): string => searched(query).replace(/^@/, "");

const nameColumns = { users: "name", chats: "title" } as const;

/**
 * The last part of a condition: one page of those whose name or handle holds what was typed, by name.
 * A place in the list is an id, for names can be longer than a cursor.
 */
export function pageNamed(
  table: keyof typeof nameColumns,
  query: string,
  { after: [id], limit }: Page<[string]>,
): [sql: string, ...values: SqlValue[]] {
  const name = nameColumns[table];
  return [
    `(instr(replace(${name}, 'ё', 'е'), ?) > 0 OR instr(handle, ?) > 0)
      AND (? = '' OR (${name}, id) > (SELECT ${name}, id FROM ${table} WHERE id = ?))
      ORDER BY ${name}, id LIMIT ?`,
    searched(query).replaceAll("ё", "е"),
    searchedHandle(query),
    id,
    id,
    limit + 1,
  ];
}

/** The pictures of what was found: answers to searches carry no bundle. */
export const picturesOf = (
  { tables }: Transaction,
  found: readonly { avatarFileId?: Uuid }[],
): MediaFile[] => found.flatMap(({ avatarFileId }) => tables.files.get(idText(avatarFileId)) ?? []);
