/** What a finger means that pushes a panel to the right, or a row to the left. */
export const SWIPE_THRESHOLDS = {
  /** The edge belongs to the system's own gesture. */
  edgeGuardPx: 24,
  /** From here on the direction is decided. */
  decisionPx: 12,
  /** How much more sideways than up or down. */
  sidewaysRatio: 1.5,
  commitShare: 0.35,
  flickPx: 40,
  flickPxPerMs: 0.6,
};

export type SwipeAxis = "undecided" | "horizontal" | "vertical";

export function swipeAxis(dx: number, dy: number): SwipeAxis {
  const { decisionPx, sidewaysRatio } = SWIPE_THRESHOLDS;
  if (Math.abs(dx) < decisionPx && Math.abs(dy) < decisionPx) return "undecided";
  return dx > 0 && dx > sidewaysRatio * Math.abs(dy) ? "horizontal" : "vertical";
}

/** Far enough, or a flick. */
export const isSwipeCommitted = (distance: number, velocity: number, width: number): boolean =>
  distance >= SWIPE_THRESHOLDS.commitShare * width ||
  (distance >= SWIPE_THRESHOLDS.flickPx && velocity >= SWIPE_THRESHOLDS.flickPxPerMs);

/** What lies below comes in from a quarter of its width. */
export const swipeUnderlayOffset = (distance: number, width: number): number =>
  (distance - width) / 4;

/** What a row shows when it was pushed aside a little: one button. */
export const rowActionPx = 72;

/** What becomes of a row that was pushed to the left and let go. */
export function swipeReleaseAction(
  distance: number,
  velocity: number,
  width: number,
): "delete" | "open" | "close" {
  if (isSwipeCommitted(distance, velocity, width)) return "delete";
  return distance >= rowActionPx / 2 ? "open" : "close";
}
