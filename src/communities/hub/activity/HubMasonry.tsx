/*
 * Places cards absolutely in columns, by heights that are known only after they have been drawn.
 * Each Block reports its height through onMeasure, which changes the heights state, and the next
 * render works out columns and places from it. A card without a height has no place yet: it is
 * invisible and inert but stays in the document, so that it can be measured. The heights also
 * outlive the component in lastHeights, for the next mount.
 */
import { AnimatePresence } from "motion/react";
import { type ReactNode, useCallback, useLayoutEffect, useMemo, useRef, useState } from "react";
import { cn } from "@/ui/cn";
import { Passing } from "@/ui/Passing";
import { useSize } from "@/ui/use-size";
import { useIsNews } from "../use-is-news";
import { layoutMasonry, masonryColumns, type Place, type Ranked } from "./masonry-layout";

/**
 * The node should draw its card as its root element: the styles for filled cards reach exactly two
 * levels below the outer element of Block, and that is where the root sits.
 */
export type HubBlock = Ranked & { readonly node: ReactNode };

/** A spring that doesn't swing over. */
const settles = "duration-500 ease-settle motion-reduce:transition-none";
/**
 * Multiplied by the position in rank order: the third card waits 80 ms.
 */
const staggerMs = 40;

/** How high the cards were when somebody last looked: they stand there at once when they return. */
let lastHeights: ReadonlyMap<string, number> = new Map();

type Props = { blocks: readonly HubBlock[]; header: ReactNode };

/** Cards in as many columns as there is room for, the most urgent first. */
export function HubMasonry({ blocks, header }: Props) {
  const box = useRef<HTMLDivElement>(null);
  // Zero until the box has been measured. Until then neither header nor cards are drawn, so
  // nothing is laid out for a wrong width.
  const width = useSize(box)?.width ?? 0;
  const [heights, setHeights] = useState(lastHeights);
  // Kept stable because the effect in Block depends on it; a new function on each render would
  // rebuild every observer. An unchanged height returns the same Map, so React has nothing to
  // redraw, and a changed one makes a new Map, because state must not be altered in place.
  const measure = useCallback((id: string, height: number) => {
    setHeights((last) => (last.get(id) === height ? last : new Map(last).set(id, height)));
  }, []);

  // What is laid out for the first time stands there at once; only what has stood can move.
  const hasStood = useRef(false);
  // Runs after the commit. When heights fills from empty, the render that first places the cards
  // therefore still reads false and nothing glides in from the corner.
  useLayoutEffect(() => {
    hasStood.current = heights.size > 0;
    lastHeights = heights;
  }, [heights]);
  const isNews = useIsNews();
  // Both are refs, so a change of either takes effect only with the next render.
  const mayMove = hasStood.current && isNews.current;

  // Copied first, since sort would reorder the caller's array. Cards of equal rank keep the order
  // they came in.
  const sorted = useMemo(() => [...blocks].sort((a, b) => b.rank - a.rank), [blocks]);
  // Only cards that draw something count, so two visible cards on a wide page get two columns at
  // most instead of leaving empty ones.
  const visibleCount = blocks.filter(({ id }) => (heights.get(id) ?? 0) > 0).length;
  const { count, contentWidth, columnWidth } = masonryColumns(width, visibleCount);
  // Uses the heights last measured. If a new column width makes cards wrap differently, their
  // observers report new heights and the layout runs again.
  const { placements, fills, totalHeight } = layoutMasonry(sorted, heights, {
    count,
    width: columnWidth,
  });
  return (
    <div ref={box}>
      {width > 0 && (
        <div
          className={cn("mx-auto", mayMove && ["transition-[width]", settles])}
          style={{ width: contentWidth }}
        >
          {header}
          <div
            className={cn("relative", mayMove && ["transition-[height]", settles])}
            style={{ height: totalHeight }}
          >
            <AnimatePresence initial={false}>
              {[...fills].map(([id, height]) => (
                <Passing
                  key={id}
                  aria-hidden="true"
                  className="absolute top-0 left-0 rounded-2xl bg-card inset-ring-1 inset-ring-foreground/8"
                  style={{ width: columnWidth, height, translate: offsetOf(placements.get(id)) }}
                  from={{ opacity: 0 }}
                  ms={200}
                />
              ))}
            </AnimatePresence>
            {sorted.map((block, at) => (
              <Block
                key={block.id}
                block={block}
                place={placements.get(block.id)}
                width={columnWidth}
                isFilled={fills.has(block.id)}
                mayMove={mayMove}
                delayMs={at * staggerMs}
                onMeasure={measure}
              />
            ))}
          </div>
        </div>
      )}
    </div>
  );
}

/**
 * A card without a place rests at the top left corner.
 */
const offsetOf = ({ x, y }: Place = { x: 0, y: 0 }) => `${x}px ${y}px`;

type BlockProps = {
  block: HubBlock;
  /** None while it draws nothing. */
  place: Place | undefined;
  width: number;
  /** A taller card lies under it and shows in its place. */
  isFilled: boolean;
  mayMove: boolean;
  delayMs: number;
  onMeasure: (id: string, height: number) => void;
};

/**
 * Movement is split over two elements: the outer one holds the place and glides between places,
 * the inner one fades in and slides up. On a single element both would compete for the same
 * translate property.
 */
function Block({ block: { id, node }, place, ...props }: BlockProps) {
  const { width, isFilled, mayMove, delayMs, onMeasure } = props;
  const box = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = box.current;
    if (!element) return;
    const measure = () => onMeasure(id, Math.round(element.offsetHeight));
    // Measured at once, because state set in a layout effect is applied before the browser paints;
    // the observer would report only later.
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, [id, onMeasure]);

  // One that comes is at its place at once and slides up there; one that is there already moves.
  const wasPlaced = useRef(false);
  // Also updated after the commit, so the render that gives a card its first place has no
  // transition on the outer element. A card that loses its place starts over in the same way.
  useLayoutEffect(() => {
    wasPlaced.current = place !== undefined;
  }, [place]);
  return (
    <div
      ref={box}
      id={`home-${id}`}
      data-filled={isFilled || undefined}
      className={cn(
        "absolute top-0 left-0 data-filled:*:*:bg-transparent data-filled:*:*:inset-ring-0",
        mayMove && wasPlaced.current && ["transition-[translate]", settles],
      )}
      style={{ width, translate: offsetOf(place) }}
      inert={!place}
      aria-hidden={!place}
    >
      <div
        className={
          place
            ? "transition-[opacity,translate] duration-[240ms,500ms] ease-settle motion-reduce:transition-opacity"
            : "translate-y-3 opacity-0"
        }
        style={place && { transitionDelay: `${delayMs}ms` }}
      >
        {node}
      </div>
    </div>
  );
}
