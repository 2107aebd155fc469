import { useVirtualizer } from "@tanstack/react-virtual";
import {
  type ReactNode,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from "react";

type Props = {
  /** What scrolls. More may stand in it above the rows. */
  scroller: HTMLElement;
  count: number;
  heightOf: (index: number) => number;
  keyOf: (index: number) => string | number;
  overscan: number;
  /** Called when the last row is drawn: once, and again for each `nextPage`. */
  onEnd?: () => void;
  nextPage?: unknown;
  children: (index: number) => ReactNode;
};

/** A long list inside of what scrolls with it: only the rows in view are there. */
export function VirtualRows({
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
  const virtualizer = useVirtualizer({
    count,
    getScrollElement: () => scroller,
    estimateSize: heightOf,
    getItemKey: keyOf,
    overscan,
    scrollMargin: offset,
  });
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
