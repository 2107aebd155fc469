import { type ReactNode, useCallback, useState } from "react";
import { cn } from "@/ui/cn";
import { VirtualRows } from "@/widgets/VirtualRows";

const scrollers = "[data-slot=settings-page-body], [data-slot=dialog-body]";
const overscan = 10;

type Props<Item> = {
  items: readonly Item[];
  keyOf: (item: Item) => string;
  /** On a ground of their own, with lines between them. */
  isPanel?: boolean;
  /** Called when the last one is drawn: once, and again for each `nextPage`. */
  onEnd?: () => void;
  nextPage?: unknown;
  children: (item: Item) => ReactNode;
};

/** What a chat may have thousands of, in a page of its settings or a dialog: those in view are drawn. */
export function LongList<Item>({
  items,
  keyOf,
  isPanel = false,
  children,
  ...paging
}: Props<Item>) {
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  const findScroller = useCallback(
    (element: HTMLElement | null) => setScroller(element?.closest<HTMLElement>(scrollers) ?? null),
    [],
  );
  return (
    <div ref={findScroller} className={cn(isPanel && "rounded-2xl bg-tint-rest")}>
      {scroller && (
        <VirtualRows
          scroller={scroller}
          count={items.length}
          keyOf={(index) => keyOf(items[index] as Item)}
          overscan={overscan}
          {...paging}
        >
          {(index) => {
            const item = items[index];
            return (
              item !== undefined && (
                <div
                  className={cn(
                    isPanel && index > 0 && "border-foreground/7 border-t",
                    isPanel && index === 0 && "*:rounded-t-2xl",
                    isPanel && index === items.length - 1 && "*:rounded-b-2xl",
                  )}
                >
                  {children(item)}
                </div>
              )
            );
          }}
        </VirtualRows>
      )}
    </div>
  );
}
