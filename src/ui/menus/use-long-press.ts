import { type MouseEvent, type PointerEvent, type TouchEvent, useRef } from "react";
import { useHold } from "./hold";

const holdMs = 500;
/** A finger never rests quite still. */
const tolerancePx = 10;

/** What an element needs to open something by a long press, or by the right button. */
export function useLongPress(open: () => void) {
  const hold = useHold(holdMs, open);
  const start = useRef({ x: 0, y: 0 });
  return {
    onContextMenu: openAtOnce(hold, open),
    onPointerDown: (event: PointerEvent) => {
      if (event.pointerType === "mouse" || !isInside(event)) return;
      start.current = { x: event.clientX, y: event.clientY };
      hold.start();
    },
    onPointerMove: (event: PointerEvent) => {
      const { x, y } = start.current;
      const moved = Math.max(Math.abs(event.clientX - x), Math.abs(event.clientY - y));
      if (moved > tolerancePx) hold.cancel();
    },
    onPointerUp: hold.cancel,
    onPointerCancel: hold.cancel,
  };
}

const stillTouchMs = 450;

/** The same for a finger that doesn't move at all: what lies below may be scrolled. */
export function useStillTouch(open: () => void) {
  const hold = useHold(stillTouchMs, open);
  return {
    onContextMenu: openAtOnce(hold, open),
    onTouchStart: (event: TouchEvent) => {
      if (isInside(event)) hold.start();
    },
    onTouchMove: hold.cancel,
    onTouchEnd: hold.cancel,
    onTouchCancel: hold.cancel,
  };
}

/** Events of a dialog that the element has opened arrive at it too. */
const isInside = ({ currentTarget, target }: PointerEvent | TouchEvent) =>
  currentTarget.contains(target as Node);

const openAtOnce = (hold: ReturnType<typeof useHold>, open: () => void) => (event: MouseEvent) => {
  event.preventDefault();
  hold.cancel();
  open();
};
