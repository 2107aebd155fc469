/*
 * Edits the short texts of a draft, one input to a row, with buttons to remove a row and to add
 * one. The texts and their limits live in the draft; each change goes to it by row id, and the new
 * rows come back through a render. Focus is moved here by position in the DOM. Removing is hidden
 * at the smallest number of rows and adding at the largest.
 */
import { Plus, X } from "lucide-react";
import { type FocusEvent, type KeyboardEvent, type ReactNode, useRef } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { useFieldGroupProps } from "@/ui/controls/Field";
import { IconButton } from "@/ui/controls/IconButton";
import { Input } from "@/ui/controls/Input";
import type { ListDraft } from "./use-list-draft";

type Props = {
  draft: ListDraft;
  /** Stands before each row. */
  mark: ReactNode;
  /**
   * Gets the number as people count, from 1. It also names the field for screen readers and stands
   * in for an empty row in the title of its remove button.
   */
  placeholder: (number: number) => string;
  addLabel: string;
  /** Says beside the text how much more fits. */
  countsDown?: boolean;
};

/** The options of a poll, the items of a list. */
export function DraftRows({ draft, mark, placeholder, addLabel, countsDown = false }: Props) {
  const translate = useTranslate();
  const { rows, limits } = draft;
  const list = useRef<HTMLDivElement>(null);
  // The id of the first blank row once the draft reports missing rows, and no id otherwise. Just
  // that one input is marked invalid, even if several are blank; spaces alone count as blank.
  const missing = draft.areRowsMissing && rows.find(({ text }) => !text.trim())?.id;
  // Finds the row by counting inputs, so the mark before a row must not contain one. A position
  // without an input does nothing.
  const focusRow = (index: number) => list.current?.querySelectorAll("input")[index]?.focus();

  const leave = (event: FocusEvent) => {
    // Blur bubbles up from the inputs and buttons, so a step from one row to another also arrives
    // here and must not count as leaving. When focus goes nowhere, relatedTarget is null, contains
    // gives false and the rows count as left.
    if (!event.currentTarget.contains(event.relatedTarget)) draft.leave("rows");
  };
  const pressKey = (event: KeyboardEvent, index: number) => {
    // While an input method is composing, Enter accepts the suggested word and must not jump to
    // the next row.
    if (event.key !== "Enter" || event.nativeEvent.isComposing) return;
    // Enter goes on to the next row; in the last one it finishes the form.
    if (index === rows.length - 1) return;
    // Without this, Enter would submit the form from the middle of the list.
    event.preventDefault();
    focusRow(index + 1);
  };

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a width of its own
    <div
      ref={list}
      role="group"
      {...useFieldGroupProps()}
      className="flex flex-col gap-1.5"
      onBlur={leave}
    >
      {rows.map(({ id, text }, index) => (
        <div key={id} className="group/row flex items-center gap-2">
          {mark}
          <div className="relative flex-1">
            <Input
              // The id of the field belongs to none of its rows.
              id={undefined}
              aria-invalid={id === missing || undefined}
              aria-label={placeholder(index + 1)}
              placeholder={placeholder(index + 1)}
              value={text}
              maxLength={limits.row}
              onChange={(event) => draft.setRow(id, event.target.value)}
              onKeyDown={(event) => pressKey(event, index)}
              className={cn("h-9", countsDown && "pr-10")}
            />
            {countsDown && text.trim() && (
              <span className="-translate-y-1/2 pointer-events-none absolute top-1/2 right-2.5 text-muted-foreground text-xs tabular-nums">
                {limits.row - text.length}
              </span>
            )}
          </div>
          <IconButton
            icon={<X />}
            size="sm"
            title={translate("ulmera.common.actions.remove", {
              name: text || placeholder(index + 1),
            })}
            onClick={() => {
              draft.removeRow(id);
              // The pressed button goes away with its row, so focus needs a new place. Positions
              // count the rows as they stood before the removal: taking out the first focuses
              // position 1, which then becomes the first, and taking out the third (position 2)
              // focuses the second.
              focusRow(index === 0 ? 1 : index - 1);
            }}
            className={cn(
              "-mr-2 opacity-0 transition-opacity focus-visible:opacity-100 group-hover/row:opacity-100 pointer-coarse:opacity-100",
              rows.length <= limits.minRows && "invisible",
            )}
          />
        </div>
      ))}
      {rows.length < limits.maxRows && (
        <Button variant="link" className="mt-1 self-start text-sm" onClick={draft.addRow}>
          <Plus />
          {addLabel}
        </Button>
      )}
    </div>
  );
}
