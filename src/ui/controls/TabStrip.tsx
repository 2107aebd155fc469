import { type KeyboardEvent, type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { cn } from "@/ui/cn";

const steps: Partial<Record<string, number>> = {
  ArrowRight: 1,
  ArrowDown: 1,
  ArrowLeft: -1,
  ArrowUp: -1,
};

/** Arrows lead from tab to tab, and round at the ends. */
export function moveTabFocus(event: KeyboardEvent<HTMLElement>): void {
  const step = steps[event.key];
  const tabs = [...event.currentTarget.querySelectorAll<HTMLElement>("[role='tab']")];
  const index = tabs.indexOf(document.activeElement as HTMLElement);
  const isAlong = event.key.endsWith("Down") || event.key.endsWith("Up");
  const isRail = event.currentTarget.getAttribute("aria-orientation") === "vertical";
  if (!step || index < 0 || isAlong !== isRail) return;
  event.preventDefault();
  tabs.at((index + step) % tabs.length)?.focus();
}

/** At the ends of a strip that goes on there. */
const fadedPx = 40;

type Props = {
  label: string;
  /** Comes into view when it changes. */
  activeId: string | null;
  className?: string;
  /** Buttons with the role of a tab. */
  children: ReactNode;
};

/** Tabs in a line. What doesn't fit fades out at the end that it lies beyond; a wheel moves them. */
export function TabStrip({ label, activeId, className, children }: Props) {
  const strip = useRef<HTMLDivElement>(null);
  const [beyond, setBeyond] = useState({ start: false, end: false });
  const look = () => {
    const { scrollLeft = 0, scrollWidth = 0, clientWidth = 0 } = strip.current ?? {};
    const now = { start: scrollLeft > 1, end: scrollLeft + clientWidth < scrollWidth - 1 };
    setBeyond((last) => (last.start === now.start && last.end === now.end ? last : now));
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: other tabs have another width
  useLayoutEffect(() => {
    if (!strip.current) return;
    const sizes = new ResizeObserver(look);
    sizes.observe(strip.current);
    look();
    return () => sizes.disconnect();
  }, [children]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the one that was chosen comes into view
  useLayoutEffect(() => {
    const [line, active] = [strip.current, strip.current?.querySelector("[aria-selected='true']")];
    if (!line || !active) return;
    const [outer, inner] = [line.getBoundingClientRect(), active.getBoundingClientRect()];
    // Not `scrollIntoView`: it would move what the strip stands in, too.
    const [before, after] = [
      outer.left + fadedPx - inner.left,
      inner.right + fadedPx - outer.right,
    ];
    if (before > 0) line.scrollLeft -= before;
    else if (after > 0) line.scrollLeft += after;
  }, [activeId]);
  return (
    <div
      ref={strip}
      role="tablist"
      aria-label={label}
      onKeyDown={moveTabFocus}
      onScroll={look}
      onWheel={({ deltaX, deltaY, currentTarget }) => {
        if (Math.abs(deltaY) > Math.abs(deltaX)) currentTarget.scrollLeft += deltaY;
      }}
      className={cn(
        "flex shrink-0 gap-0.5 sideways",
        beyond.start && "mask-l-from-[calc(100%-2.5rem)]",
        beyond.end && "mask-r-from-[calc(100%-2.5rem)]",
        className,
      )}
    >
      {children}
    </div>
  );
}
