import { defaultRangeExtractor, useVirtualizer } from "@tanstack/react-virtual";
import {
  type ChangeEvent,
  type KeyboardEvent,
  type MouseEvent,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { isSameRecord } from "@/lib/same";

/** How many rows stand ready above and below those in view. */
const overscan = 8;

type Options<Choice> = {
  choices: readonly Choice[];
  keyOf: (choice: Choice) => string;
  /** What a row is thought to take before it is measured, in px. */
  height: number;
  /** Says what is searched. */
  label: string;
  query: string;
  onQuery: (query: string) => void;
  onChoose: (choice: Choice) => void;
  canChoose?: (choice: Choice) => boolean;
};

/**
 * A search with choices below it, of which there may be thousands: only those in view are there. The
 * keyboard stays in the search and moves a mark through the list.
 */
export function useChoices<Choice>({ choices, keyOf, query, ...options }: Options<Choice>) {
  const { height, label, onQuery, onChoose, canChoose = () => true } = options;
  const listId = useId();
  const scroller = useRef<HTMLDivElement>(null);
  const [mark, setMark] = useState({ query, index: -1, key: "" });
  const isChoice = (index: number) => {
    const choice = choices[index];
    return choice !== undefined && canChoose(choice);
  };
  const keyAt = (index: number) => (index in choices ? keyOf(choices[index] as Choice) : "");
  const markAt = (index: number) => {
    const next = { query, index, key: keyAt(index) };
    // A pointer that moves within its row draws nothing anew.
    setMark((last) => (isSameRecord(last, next) ? last : next));
  };
  /** What comes into the list above the marked one moves it; when it goes, the next one is marked. */
  const findMark = () => {
    if (keyAt(mark.index) === mark.key) return mark.index;
    const index = choices.findIndex((choice) => keyOf(choice) === mark.key);
    return index < 0 ? mark.index : index;
  };
  const known = mark.query === query ? findMark() : -1;
  // Other words find others: the mark begins at the top again.
  const marked = isChoice(known) ? known : choices.findIndex(canChoose);
  const virtualizer = useVirtualizer({
    count: choices.length,
    getScrollElement: () => scroller.current,
    getItemKey: (index) => keyOf(choices[index] as Choice),
    estimateSize: () => height,
    overscan,
    // The search names the marked one also when somebody scrolls away from it.
    rangeExtractor: (range) => {
      const drawn = defaultRangeExtractor(range);
      return marked < 0 ? drawn : [...new Set([...drawn, marked])].sort((a, b) => a - b);
    },
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: what other words find begins at the top
  useLayoutEffect(() => {
    if (scroller.current) scroller.current.scrollTop = 0;
  }, [query]);

  const moveMark = (by: 1 | -1) => {
    let next = marked + by;
    while (next in choices && !isChoice(next)) next += by;
    if (!(next in choices)) return;
    markAt(next);
    virtualizer.scrollToIndex(next);
  };
  const choose = (choice: Choice | undefined) => {
    if (choice !== undefined && canChoose(choice)) onChoose(choice);
  };
  const pressKey = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    if (event.key === "ArrowDown") moveMark(1);
    else if (event.key === "ArrowUp") moveMark(-1);
    else if (event.key === "Enter" && marked >= 0) choose(choices[marked]);
    else return;
    event.preventDefault();
  };

  const rows = virtualizer.getVirtualItems().flatMap(({ index, start }) => {
    const choice = choices[index];
    if (choice === undefined) return [];
    const row = {
      choice,
      isMarked: index === marked,
      /** For what takes the row's place in the list. */
      place: {
        ref: virtualizer.measureElement,
        "data-index": index,
        className: "absolute inset-x-0 top-0",
        style: { transform: `translateY(${start}px)` },
      },
      /** For what is chosen in it. */
      option: {
        id: `${listId}-${index}`,
        role: "option",
        "aria-selected": index === marked,
        // Screen readers can't count rows that aren't there.
        "aria-posinset": index + 1,
        "aria-setsize": choices.length,
        onClick: () => choose(choice),
        // A press leaves the keyboard in the search.
        onMouseDown: (event: MouseEvent) => event.preventDefault(),
        onPointerMove: () => isChoice(index) && markAt(index),
      },
    } as const;
    return [row];
  });
  return {
    rows,
    search: {
      role: "combobox",
      "aria-label": label,
      placeholder: label,
      "aria-expanded": choices.length > 0,
      "aria-controls": listId,
      "aria-activedescendant": marked < 0 ? undefined : `${listId}-${marked}`,
      value: query,
      onChange: ({ target }: ChangeEvent<HTMLInputElement>) => onQuery(target.value),
      onKeyDown: pressKey,
    },
    list: { ref: scroller, id: listId, role: "listbox", "aria-label": label },
    /** For what holds the rows inside the list. */
    content: { className: "relative", style: { height: virtualizer.getTotalSize() } },
  } as const;
}
