import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { idText } from "../core/ids";
import type { Transaction } from "../core/transaction";

/** What somebody typed to find a person or chat, as names and handles are stored for searches. */
export const searched = (query: string): string => query.trim().toLowerCase();
export const searchedHandle = (query: string): string => searched(query).replace(/^@/, "");

/** The pictures of what was found: answers to searches carry no bundle. */
export const picturesOf = (
  { tables }: Transaction,
  found: readonly { avatarFileId?: Uuid }[],
): MediaFile[] => found.flatMap(({ avatarFileId }) => tables.files.get(idText(avatarFileId)) ?? []);
