import { type RefObject, useEffect, useEffectEvent } from "react";
import type { ListPlace } from "./place";
import type { ShownItems } from "./use-shown-items";
import { down, LIST_WINDOW_METRICS, type ListWindow, up } from "./window";

type Options = {
  readonly place: ListPlace;
  readonly container: RefObject<HTMLElement | null>;
  readonly top: RefObject<HTMLElement | null>;
  readonly bottom: RefObject<HTMLElement | null>;
  /** Nothing may be asked for now. */
  readonly isBusy: boolean;
  readonly hasOlder: boolean;
  readonly hasNewer: boolean;
  readonly onLoadOlder: () => void;
  readonly onLoadNewer?: () => void;
  readonly onWindow: (window: ListWindow) => void;
};

/** Brings in what comes next before the user reaches it: rows that are loaded, else new ones. */
export function useListEdges({ items, window }: ShownItems, options: Options): void {
  const { place, container, top, bottom, isBusy, hasOlder, hasNewer, onWindow } = options;

  const reach = useEffectEvent((edge: Element) => {
    const isTop = edge === top.current;
    const next = isTop ? up(window, items.length) : down(window);
    if (next) onWindow(next);
    else if (isBusy) return;
    else if (isTop && hasOlder) options.onLoadOlder();
    else if (!isTop && hasNewer) options.onLoadNewer?.();
  });

  // Watched anew after every change, so that an edge that is still near reports itself again. An empty
  // list has its edges too: all that is loaded may be comments, which stand elsewhere.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    const observer = new IntersectionObserver(
      (entries) => {
        for (const { isIntersecting, target } of entries) {
          if (isIntersecting) place.whenStill(() => reach(target));
        }
      },
      { root: container.current, rootMargin: `${LIST_WINDOW_METRICS.lookAheadPx}px 0px` },
    );
    for (const edge of [top, bottom]) if (edge.current) observer.observe(edge.current);
    return () => observer.disconnect();
  }, [place, items, window, isBusy, hasOlder, hasNewer, container, top, bottom]);
}
