import { AnimatePresence, motion } from "motion/react";
import { type ReactNode, useCallback, useLayoutEffect, useMemo, useRef, useState } from "react";
import { useSize } from "@/ui/use-size";
import { layoutMasonry, masonryColumns, type Place, type Ranked } from "./masonry-layout";

export type HubBlock = Ranked & { readonly node: ReactNode };

const spring = { type: "spring", stiffness: 380, damping: 36, mass: 0.8 } as const;
const staggerSeconds = 0.04;

type Props = { blocks: readonly HubBlock[]; header: ReactNode };

/** Cards in as many columns as there is room for, the most urgent first. */
export function HubMasonry({ blocks, header }: Props) {
  const box = useRef<HTMLDivElement>(null);
  const width = useSize(box)?.width ?? 0;
  const [heights, setHeights] = useState<ReadonlyMap<string, number>>(new Map());
  const measure = useCallback((id: string, height: number) => {
    setHeights((last) => (last.get(id) === height ? last : new Map(last).set(id, height)));
  }, []);

  const sorted = useMemo(() => [...blocks].sort((a, b) => b.rank - a.rank), [blocks]);
  const visibleCount = blocks.filter(({ id }) => (heights.get(id) ?? 0) > 0).length;
  const { count, contentWidth, columnWidth } = masonryColumns(width, visibleCount);
  const { placements, fills, totalHeight } = layoutMasonry(sorted, heights, {
    count,
    width: columnWidth,
  });
  return (
    <div ref={box}>
      {width > 0 && (
        <motion.div
          className="mx-auto"
          initial={false}
          animate={{ width: contentWidth }}
          transition={spring}
        >
          {header}
          <motion.div
            className="relative"
            initial={false}
            animate={{ height: totalHeight }}
            transition={spring}
          >
            <AnimatePresence initial={false}>
              {[...fills].map(([id, height]) => (
                <motion.div
                  key={id}
                  aria-hidden="true"
                  className="absolute top-0 left-0 rounded-2xl bg-card inset-ring-1 inset-ring-foreground/8"
                  style={{ width: columnWidth, height, ...placements.get(id) }}
                  initial={{ opacity: 0 }}
                  animate={{ opacity: 1, transition: { duration: 0.24 } }}
                  exit={{ opacity: 0, transition: { duration: 0.18 } }}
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
                delay={at * staggerSeconds}
                onMeasure={measure}
              />
            ))}
          </motion.div>
        </motion.div>
      )}
    </div>
  );
}

type BlockProps = {
  block: HubBlock;
  /** None while it draws nothing. */
  place: Place | undefined;
  width: number;
  /** A taller card lies under it and shows in its place. */
  isFilled: boolean;
  delay: number;
  onMeasure: (id: string, height: number) => void;
};

function Block({ block: { id, node }, place, width, isFilled, delay, onMeasure }: BlockProps) {
  const box = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = box.current;
    if (!element) return;
    const measure = () => onMeasure(id, Math.round(element.offsetHeight));
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, [id, onMeasure]);

  // One that comes is at its place at once and slides up there; one that is there already moves.
  const wasPlaced = useRef(false);
  useLayoutEffect(() => {
    wasPlaced.current = place !== undefined;
  }, [place]);
  return (
    <motion.div
      ref={box}
      id={`home-${id}`}
      data-filled={isFilled || undefined}
      className="absolute top-0 left-0 data-filled:*:*:bg-transparent data-filled:*:*:inset-ring-0"
      style={{ width }}
      inert={!place}
      aria-hidden={!place}
      initial={false}
      animate={{ x: place?.x ?? 0, y: place?.y ?? 0 }}
      transition={wasPlaced.current ? spring : { duration: 0 }}
    >
      <motion.div
        initial={false}
        animate={place ? "shown" : "absent"}
        variants={{
          absent: { opacity: 0, y: 12, transition: { duration: 0 } },
          shown: {
            opacity: 1,
            y: 0,
            transition: { ...spring, delay, opacity: { duration: 0.24, delay } },
          },
        }}
      >
        {node}
      </motion.div>
    </motion.div>
  );
}
