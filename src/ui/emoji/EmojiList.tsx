/*
 * Draws the picker's rows as a listbox inside a spacer as tall as the whole list, with each drawn
 * row shifted to its own offset. The picker owns the rows, the cursor and the virtualizer. A row's
 * index ties them together: it looks up the row, forms the ids of its cells and is compared with
 * the cursor. A click hands the emoji back through `onChoose`.
 */
import type { Virtualizer } from "@tanstack/react-virtual";
import { cn } from "@/ui/cn";
import { emojiFont } from "./emoji-font";
import type { Cursor, PickerRow } from "./emoji-rows";

type EmojiListProps = {
  id: string;
  label: string;
  rows: readonly PickerRow[];
  /**
   * Has to count the same `rows`, as its item indexes are used to look them up.
   */
  virtualizer: Virtualizer<HTMLElement, Element>;
  /** The emoji that the arrow keys have reached. */
  cursor: Cursor | null;
  onChoose: (emoji: string) => void;
  /**
   * The picker keeps this element in state and gives it to the virtualizer as the one that
   * scrolls.
   */
  ref: (scroller: HTMLElement | null) => void;
  onScroll: () => void;
  className?: string;
};

/**
 * The search field points at the highlighted cell by this same id; row 3, column 5 of list `a`
 * gives `a-3-5`.
 */
export const cellId = (listId: string, { row, column }: Cursor) => `${listId}-${row}-${column}`;

/** The scrolling part of the picker; only the rows near the visible ones are drawn. */
export function EmojiList({
  id,
  label,
  rows,
  virtualizer,
  cursor,
  onChoose,
  className,
  ...scroller
}: EmojiListProps) {
  return (
    // The search field moves through the list: nothing in it takes the focus.
    <div
      id={id}
      role="listbox"
      aria-label={label}
      tabIndex={-1}
      className={cn("overflow-y-auto overscroll-contain outline-hidden", className)}
      {...scroller}
    >
      <div className="relative" style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(({ key, index, start }) => (
          <div
            key={key as string}
            ref={virtualizer.measureElement}
            data-index={index}
            className="absolute inset-x-0 top-0 grid grid-cols-8"
            style={{ transform: `translateY(${start}px)` }}
          >
            <Cells
              row={rows[index]}
              idOf={(column) => cellId(id, { row: index, column })}
              highlighted={cursor?.row === index ? cursor.column : undefined}
              onChoose={onChoose}
            />
          </div>
        ))}
      </div>
    </div>
  );
}

type CellsProps = {
  row: PickerRow | undefined;
  idOf: (column: number) => string;
  /**
   * Undefined in rows without the cursor, so it equals no column there; 0 is a real column.
   */
  highlighted: number | undefined;
  onChoose: (emoji: string) => void;
};

function Cells({ row, idOf, highlighted, onChoose }: CellsProps) {
  if (!row) return null;
  if (row.kind === "header") {
    return (
      <div className="col-span-full px-1.5 pt-1.5 pb-1 font-bold text-2xs text-muted-foreground uppercase tracking-wider">
        {row.title}
      </div>
    );
  }
  // The emoji is the React key, so it must not occur twice in one row.
  return row.emoji.map((emoji, column) => (
    <button
      key={emoji}
      type="button"
      role="option"
      aria-selected={highlighted === column}
      id={idOf(column)}
      tabIndex={-1}
      className={cn(
        "aspect-square rounded-md text-xl leading-none hover:bg-tint-hover active:bg-tint-pressed",
        emojiFont,
        highlighted === column && "bg-tint-pressed",
      )}
      // The field that takes the emoji keeps its caret.
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => onChoose(emoji)}
    >
      {emoji}
    </button>
  ));
}
