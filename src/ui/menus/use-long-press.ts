import { type MouseEvent, type PointerEvent, useRef } from "react";
import { useHold } from "./hold";

const holdMs = 500;
/** A finger never rests quite still. */
const tolerancePx = 10;

/** What an element needs to open something by a long press, or by the right button. */
export function useLongPress(open: () => void) {
  const hold = useHold(holdMs, open);
  const start = useRef({ x: 0, y: 0 });
  return {
    onContextMenu: (event: MouseEvent) => {
      event.preventDefault();
      hold.cancel();
      open();
    },
    onPointerDown: (event: PointerEvent) => {
      // Events of a dialog that the element has opened arrive here too.
      const isInside = event.currentTarget.contains(event.target as Node);
      if (event.pointerType === "mouse" || !isInside) return;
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
