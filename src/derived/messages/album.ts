import type { MessageRow } from "./message-row";

/** Whether two messages are parts of one album. Nobody's words join those of somebody else. */
export const areOfOneAlbum = (one: MessageRow, other: MessageRow | undefined): boolean =>
  one.groupedId !== undefined &&
  one.groupedId === other?.groupedId &&
  one.senderId === other.senderId;

/** The messages that stand as one: what is left of an album together, any other alone. */
export function albumOf(rows: readonly MessageRow[], row: MessageRow): readonly MessageRow[] {
  const album = rows.filter((other) => areOfOneAlbum(row, other) && !other.message.isDeleted);
  return album.length > 0 ? album : [row];
}

/**
 * The message of an album that bears its words. It is the first one, unless that was refused and came
 * after the others.
 */
export const wordsRowOf = (row: MessageRow, album: readonly MessageRow[] | undefined): MessageRow =>
  album?.find(({ message }) => message.text?.text) ?? row;
