import type { MessageRow } from "./message-row";

/** The messages that stand as one: what is left of an album together, any other alone. */
export function albumOf(rows: readonly MessageRow[], row: MessageRow): readonly MessageRow[] {
  const { groupedId } = row;
  const isOfAlbum = (other: MessageRow) =>
    other.groupedId === groupedId && !other.message.isDeleted;
  const album = groupedId ? rows.filter(isOfAlbum) : [];
  return album.length > 0 ? album : [row];
}

/**
 * The message of an album that bears its words. It is the first one, unless that was refused and came
 * after the others.
 */
export const wordsRowOf = (row: MessageRow, album: readonly MessageRow[] | undefined): MessageRow =>
  album?.find(({ message }) => message.text?.text) ?? row;
