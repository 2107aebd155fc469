import { useState } from "react";
import { useSetAside, valuesSetAside } from "@/shell/set-aside";
import { blankRow, contentOf, type DraftRow, type ListLimits, withBlankEnd } from "./list-draft";

type Part = "title" | "rows";

type ListValues<Choices> = {
  readonly title: string;
  readonly rows: readonly string[];
  readonly choices: Choices;
};

/**
 * The title, the rows and the switches of a dialog, with what is wrong with them once the user has left
 * them. Set aside, they are kept under the name.
 */
export function useListDraft<Choices extends Readonly<Record<string, boolean>>>(
  limits: ListLimits,
  name: string,
  firstChoices: Choices,
) {
  const [before] = useState(() => valuesSetAside<ListValues<Choices>>(name));
  const [choices, setChoices] = useState({ ...firstChoices, ...before.choices });
  const [title, setTitle] = useState(before.title ?? "");
  const [rows, setRows] = useState<readonly DraftRow[]>(() =>
    (before.rows ?? ["", ""]).map((text) => ({ ...blankRow(), text })),
  );
  const [wasLeft, setLeft] = useState<Record<Part, boolean>>({ title: false, rows: false });
  const change = (changed: readonly DraftRow[]) => setRows(withBlankEnd(changed, limits));
  const content = contentOf(title, rows);
  const isTitleMissing = content.title === "";
  const areRowsMissing = content.rows.length < limits.minFilled;
  useSetAside(name, () =>
    content.title || content.rows.length > 0
      ? { title, rows: rows.map(({ text }) => text), choices }
      : null,
  );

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
    isTitleMissing: wasLeft.title && isTitleMissing,
    areRowsMissing: wasLeft.rows && areRowsMissing,
    /** What was written, or null after showing what is missing. */
    finish: () => {
      setLeft({ title: true, rows: true });
      return isTitleMissing || areRowsMissing ? null : { ...content, choices };
    },
    /** For the switch of a choice. */
    switchOf: (choice: keyof Choices) => ({
      checked: choices[choice],
      onCheckedChange: (isOn: boolean) => setChoices({ ...choices, [choice]: isOn }),
    }),
  };
}

export type ListDraft = Omit<ReturnType<typeof useListDraft>, "switchOf">;
