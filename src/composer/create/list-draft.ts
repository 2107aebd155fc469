/** A poll or a to-do list while it is being written: a title over rows of which some stay blank. */
export type ListLimits = {
  /** Lengths in UTF-16 units. */
  title: number;
  row: number;
  minRows: number;
  maxRows: number;
  /** Rows with text that it takes at least. */
  minFilled: number;
};

export const POLL_LIMITS: ListLimits = {
  title: 255,
  row: 100,
  minRows: 2,
  maxRows: 10,
  minFilled: 2,
};
export const TODO_LIMITS: ListLimits = {
  title: 255,
  row: 100,
  minRows: 1,
  maxRows: 30,
  minFilled: 1,
};

export type DraftRow = { id: number; text: string };

let lastId = 0;
export const blankRow = (): DraftRow => ({ id: ++lastId, text: "" });

/** A blank row always waits at the end, as long as there may be more. */
export function withBlankEnd(rows: readonly DraftRow[], { maxRows }: ListLimits): DraftRow[] {
  const isFull = rows.length >= maxRows || !rows.at(-1)?.text.trim();
  return isFull ? [...rows] : [...rows, blankRow()];
}

/** What is handed on: without the blanks around words, without blank rows. */
export function contentOf(title: string, rows: readonly DraftRow[]) {
  const texts = rows.map(({ text }) => text.trim()).filter(Boolean);
  return { title: title.trim(), rows: texts };
}
