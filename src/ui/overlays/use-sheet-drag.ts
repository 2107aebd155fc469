import { animate, type PanInfo, useDragControls, useMotionValue } from "motion/react";
import { type PointerEvent, useEffect, useState } from "react";

/** Pulled this far of its height, or flicked this fast, the sheet closes. */
const closingShare = 0.3;
const closingSpeed = 500;

/** What a finger moves by itself. */
const ownGestures = 'input, textarea, select, [contenteditable="true"], [role="slider"]';

/** A press here may pull the sheet: nothing between it and the sheet takes a downward pull. */
function isPullable(target: Element, sheet: Element): boolean {
  if (target.closest(ownGestures)) return false;
  for (let element: Element | null = target; element; element = element.parentElement) {
    if (element === sheet) return true;
    if (element.scrollTop > 0) return false;
  }
  // Not inside: an overlay opened from the sheet, whose events also arrive here.
  return false;
}

/** Keeps the browser from scrolling while a finger pulls the sheet. */
function holdScrolling(sheet: HTMLElement): () => void {
  let start: Touch | undefined;
  const onStart = (event: TouchEvent) => {
    const isPull = event.touches.length === 1 && isPullable(event.target as Element, sheet);
    start = isPull ? event.touches[0] : undefined;
  };
  const onMove = (event: TouchEvent) => {
    const touch = event.touches[0];
    if (!start || !touch || !event.cancelable) return;
    const down = touch.clientY - start.clientY;
    if (down > Math.abs(touch.clientX - start.clientX)) event.preventDefault();
  };
  sheet.addEventListener("touchstart", onStart, { passive: true });
  sheet.addEventListener("touchmove", onMove, { passive: false });
  return () => {
    sheet.removeEventListener("touchstart", onStart);
    sheet.removeEventListener("touchmove", onMove);
  };
}

/**
 * The properties that let a finger pull a sheet down to close it, from wherever nothing scrolls; a
 * mouse only has the handle, because elsewhere it selects text. Without `close` the sheet stays.
 */
export function useSheetDrag(close: (() => void) | undefined) {
  const [sheet, setSheet] = useState<HTMLElement | null>(null);
  const controls = useDragControls();
  const y = useMotionValue(0);
  const canClose = close !== undefined;

  useEffect(() => {
    if (sheet && canClose) return holdScrolling(sheet);
  }, [sheet, canClose]);

  return {
    ref: setSheet,
    style: { y },
    drag: canClose && ("y" as const),
    dragListener: false,
    dragControls: controls,
    dragConstraints: { top: 0 },
    dragElastic: 0,
    dragMomentum: false,
    onPointerDown: (event: PointerEvent<HTMLElement>) => {
      const target = event.target as Element;
      const isAllowed =
        event.pointerType !== "mouse" || target.closest('[data-slot="drawer-handle"]') !== null;
      if (canClose && isAllowed && isPullable(target, event.currentTarget)) controls.start(event);
    },
    onDragEnd: (_: unknown, { offset, velocity }: PanInfo) => {
      const height = sheet?.offsetHeight ?? 0;
      if (offset.y > height * closingShare || (offset.y > 0 && velocity.y > closingSpeed)) {
        close?.();
      }
      // Also when it closes: with the same curve both movements make one.
      animate(y, 0, { duration: 0.25, ease: [0.32, 0.72, 0, 1] });
    },
  };
}
