import { useState } from "react";
import type { CaretQuery } from "@/composer/input/entry";
import { useEscape } from "@/ui/history/escape";
import type { MoveByKey } from "./list-keys";

/** The state of one list at the caret: open while there is a query. */
export function useCaretQuery() {
  const [query, setQuery] = useState<CaretQuery | null>(null);
  const [active, setActive] = useState(0);
  return {
    query,
    active,
    setActive,
    close: () => setQuery(null),
    /** Every letter may put another row first. */
    report: (next: CaretQuery | null) => {
      setQuery(next);
      setActive(0);
    },
  };
}

export type CaretQueryState = ReturnType<typeof useCaretQuery>;

/** The keys of an open list; the input offers them before it uses them itself. */
export function useListKeys<Item>(
  { query, active, setActive, close }: CaretQueryState,
  items: readonly Item[],
  move: MoveByKey,
  choose: (item: Item) => void,
): (event: KeyboardEvent) => boolean {
  const isOpen = query !== null && items.length > 0;
  useEscape("composerList", isOpen, close);
  return ({ key, shiftKey, ctrlKey, altKey, metaKey }) => {
    if (!isOpen || shiftKey || ctrlKey || altKey || metaKey) return false;
    const item = items[active];
    if ((key === "Enter" || key === "Tab") && item !== undefined) {
      choose(item);
      return true;
    }
    const next = move(key, active, items.length);
    if (next === undefined) return false;
    setActive(next);
    return true;
  };
}
