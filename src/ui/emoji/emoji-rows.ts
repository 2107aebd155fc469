import type { EmojiIndex } from "./emoji-index";

export const columns = 8;
export const recentSectionKey = "__recent__";

export type EmojiSection = {
  key: string;
  title: string;
  /** The recent section has a clock instead. */
  icon?: string;
  emoji: readonly string[];
};

export type HeaderRow = { kind: "header"; key: string; sectionKey: string; title: string };
export type EmojiRow = { kind: "emoji"; key: string; sectionKey: string; emoji: readonly string[] };
export type PickerRow = HeaderRow | EmojiRow;

/** The recent emoji and then the groups of the index, without those that are empty. */
export function emojiSections(
  index: EmojiIndex | undefined,
  recent: readonly string[],
  recentTitle: string,
): EmojiSection[] {
  const groups = (index?.groups ?? []).map(({ title, iconEmoticon, emoticons }) => ({
    key: `n:${title}`,
    title,
    icon: iconEmoticon,
    emoji: emoticons,
  }));
  return [{ key: recentSectionKey, title: recentTitle, emoji: recent }, ...groups].filter(
    ({ emoji }) => emoji.length > 0,
  );
}

/** Rows of eight. */
export function emojiRows(emoji: readonly string[], sectionKey: string): EmojiRow[] {
  return Array.from({ length: Math.ceil(emoji.length / columns) }, (_, index) => {
    const row = emoji.slice(index * columns, (index + 1) * columns);
    return { kind: "emoji", key: `e:${sectionKey}:${row[0]}:${index}`, sectionKey, emoji: row };
  });
}

export const sectionRows = (sections: readonly EmojiSection[]): PickerRow[] =>
  sections.flatMap(({ key, title, emoji }) => [
    { kind: "header", key: `h:${key}`, sectionKey: key, title },
    ...emojiRows(emoji, key),
  ]);

export type Cursor = { row: number; column: number };

const steps: Record<string, [rows: number, columns: number]> = {
  ArrowDown: [1, 0],
  ArrowUp: [-1, 0],
  ArrowRight: [0, 1],
  ArrowLeft: [0, -1],
};

/**
 * Where an arrow key leads from the highlighted emoji; the first one follows on nothing. Null when
 * the key isn't for the list: sideways it moves the caret until an emoji is highlighted.
 */
export function moveCursor(
  rows: readonly PickerRow[],
  cursor: Cursor | null,
  key: string,
): Cursor | null {
  const step = steps[key];
  if (!step || (!cursor && key !== "ArrowDown")) return null;
  const emojiAt = (row: number) => {
    const found = rows[row];
    return found?.kind === "emoji" ? found.emoji : undefined;
  };
  const [down, right] = step;
  const column = cursor ? cursor.column + right : 0;
  const isInRow = cursor && right !== 0 && emojiAt(cursor.row)?.[column] !== undefined;
  if (isInRow) return { row: cursor.row, column };
  const direction = down || right;
  let row = (cursor?.row ?? -1) + direction;
  while (rows[row] && !emojiAt(row)) row += direction;
  const target = emojiAt(row);
  if (!target) return cursor;
  if (right !== 0) return { row, column: right > 0 ? 0 : target.length - 1 };
  return { row, column: Math.min(column, target.length - 1) };
}
