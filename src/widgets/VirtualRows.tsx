import { defaultRangeExtractor, useVirtualizer } from "@tanstack/react-virtual";
import {
  type ReactNode,
  type Ref,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from "react";

/** Until the first row is there to be measured. */
const guessedHeight = 52;

export type RowScroller = {
  /** Brings a row into view, by the shortest way. */
  scrollToIndex(index: number): void;
};

type Props = {
  ref?: Ref<RowScroller>;
  /** What scrolls. More may stand in it above the rows. */
  scroller: HTMLElement;
  count: number;
  /** Where rows differ by their kind. Others are taken to be as high as the first one until they are drawn. */
  heightOf?: (index: number) => number;
  keyOf: (index: number) => string | number;
  overscan: number;
  /** Called when the last row is drawn: once, and again for each `nextPage`. */
  onEnd?: () => void;
  nextPage?: unknown;
  children: (index: number) => ReactNode;
};

/**
 * A long list inside of what scrolls with it: only the rows in view are there, and the one that has the
 * focus, without which the keyboard would be nowhere.
 */
export function VirtualRows({
  ref,
  scroller,
  count,
  heightOf,
  keyOf,
  overscan,
  nextPage,
  ...props
}: Props) {
  const list = useRef<HTMLUListElement>(null);
  const offset = useOffset(list, scroller);
  const usualHeight = useRef<number | null>(null);
  const [focusedKey, setFocusedKey] = useState<unknown>(null);
  const virtualizer = useVirtualizer({
    count,
    getScrollElement: () => scroller,
    estimateSize: heightOf ?? (() => usualHeight.current ?? guessedHeight),
    getItemKey: keyOf,
    overscan,
    scrollMargin: offset,
    rangeExtractor(range) {
      const inView = defaultRangeExtractor(range);
      if (focusedKey === null || inView.some((index) => keyOf(index) === focusedKey)) return inView;
      let index = 0;
      while (index < count && keyOf(index) !== focusedKey) index++;
      // In the order of the list, which Tab follows.
      return index === count ? inView : [...inView, index].sort((a, b) => a - b);
    },
  });
  useLayoutEffect(() => {
    if (heightOf || usualHeight.current !== null) return;
    usualHeight.current = list.current?.querySelector("li")?.offsetHeight || null;
    if (usualHeight.current !== null) virtualizer.measure({ keepMeasured: true });
  });
  useImperativeHandle(ref, () => ({ scrollToIndex: (index) => virtualizer.scrollToIndex(index) }), [
    virtualizer,
  ]);
  const rows = virtualizer.getVirtualItems();
  const isAtEnd = count > 0 && rows.at(-1)?.index === count - 1;
  const reachEnd = useEffectEvent(() => props.onEnd?.());
  // biome-ignore lint/correctness/useExhaustiveDependencies: a page that failed isn't asked for again
  useEffect(() => {
    if (isAtEnd) reachEnd();
  }, [isAtEnd, count, nextPage]);
  return (
    <ul ref={list} className="relative" style={{ height: virtualizer.getTotalSize() }}>
      {rows.map(({ index, key, start }) => (
        <li
          key={key}
          ref={virtualizer.measureElement}
          data-index={index}
          aria-setsize={count}
          aria-posinset={index + 1}
          onFocus={() => setFocusedKey(key)}
          onBlur={() => setFocusedKey(null)}
          className="absolute inset-x-0 top-0"
          style={{ transform: `translateY(${start - offset}px)` }}
        >
          {props.children(index)}
        </li>
      ))}
    </ul>
  );
}

/** How far below the top of what scrolls the list begins. */
function useOffset(list: React.RefObject<HTMLElement | null>, scroller: HTMLElement): number {
  const [offset, setOffset] = useState(0);
  useLayoutEffect(() => {
    const measure = () => {
      if (!list.current) return;
      const distance =
        list.current.getBoundingClientRect().top - scroller.getBoundingClientRect().top;
      const now = distance + scroller.scrollTop;
      setOffset((last) => (Math.abs(now - last) > 1 ? now : last));
    };
    measure();
    // What stands above the list changes the height of all that scrolls.
    const sizes = new ResizeObserver(measure);
    sizes.observe(scroller);
    for (const child of scroller.children) sizes.observe(child);
    return () => sizes.disconnect();
  }, [list, scroller]);
  return offset;
}
