import { useState } from "react";
import { blankRow, contentOf, type DraftRow, type ListLimits, withBlankEnd } from "./list-draft";

type Part = "title" | "rows";

/** What was written before, if the dialog was set aside. */
export type ListTexts = { readonly title: string; readonly rows: readonly string[] };

/** The title and the rows of a dialog, with what is wrong with them once the user has left them. */
export function useListDraft(limits: ListLimits, before: Partial<ListTexts>) {
  const [title, setTitle] = useState(before.title ?? "");
  const [rows, setRows] = useState<readonly DraftRow[]>(() =>
    (before.rows ?? ["", ""]).map((text) => ({ ...blankRow(), text })),
  );
  const [wasLeft, setLeft] = useState<Record<Part, boolean>>({ title: false, rows: false });
  const change = (changed: readonly DraftRow[]) => setRows(withBlankEnd(changed, limits));
  const content = contentOf(title, rows);
  const isTitleMissing = content.title === "";
  const areRowsMissing = content.rows.length < limits.minFilled;

  return {
    limits,
    title,
    setTitle,
    rows,
    setRow: (id: number, text: string) =>
      change(rows.map((row) => (row.id === id ? { id, text } : row))),
    addRow: () => setRows([...rows, blankRow()]),
    removeRow: (id: number) => change(rows.filter((row) => row.id !== id)),
    leave: (part: Part) => setLeft((left) => ({ ...left, [part]: true })),
    /** As they stand in the fields; null while all are blank. */
    texts: (): ListTexts | null =>
      content.title || content.rows.length > 0
        ? { title, rows: rows.map(({ text }) => text) }
        : null,
    isTitleMissing: wasLeft.title && isTitleMissing,
    areRowsMissing: wasLeft.rows && areRowsMissing,
    /** What was written, or null after showing what is missing. */
    finish: () => {
      setLeft({ title: true, rows: true });
      return isTitleMissing || areRowsMissing ? null : content;
    },
  };
}

export type ListDraft = ReturnType<typeof useListDraft>;
