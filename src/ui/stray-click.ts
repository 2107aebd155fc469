import type { MouseEvent } from "react";

type Click = Pick<MouseEvent, "currentTarget" | "timeStamp" | "clientX" | "clientY" | "detail">;

const doubleClickMs = 500;
const sameSpotPx = 5;

let last: Click | null = null;

/**
 * Whether this is the second half of a double click whose first half took a row away: the next row
 * has moved under the pointer, and nobody meant it. For buttons that act at once on a row of a list.
 */
export function isStrayClick({
  currentTarget,
  timeStamp,
  clientX,
  clientY,
  detail,
}: Click): boolean {
  // The keyboard has no pointer that rows could move under.
  if (detail === 0) return false;
  const isStray =
    last !== null &&
    last.currentTarget !== currentTarget &&
    timeStamp - last.timeStamp < doubleClickMs &&
    Math.hypot(clientX - last.clientX, clientY - last.clientY) <= sameSpotPx;
  if (!isStray) last = { currentTarget, timeStamp, clientX, clientY, detail };
  return isStray;
}
