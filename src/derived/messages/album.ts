import type { MessageRow } from "./message-row";

/** The messages that stand as one: those of an album together, any other alone. */
export function albumOf(rows: readonly MessageRow[], row: MessageRow): readonly MessageRow[] {
  const { groupedId } = row;
  const album = groupedId ? rows.filter((other) => other.groupedId === groupedId) : [];
  return album.length > 0 ? album : [row];
}
