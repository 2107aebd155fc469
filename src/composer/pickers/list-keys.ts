import { clamp } from "@/lib/clamp";

/** Where a key leads from the active row, or undefined when it doesn't move. */
export type MoveByKey = (key: string, active: number, count: number) => number | undefined;

/** A list goes on at its other end. */
export const moveInList: MoveByKey = (key, active, count) => {
  if (key === "ArrowDown") return (active + 1) % count;
  return key === "ArrowUp" ? (active + count - 1) % count : undefined;
};

export const EMOJI_SHORTCUT_COLUMNS = 8;

const gridSteps: Partial<Record<string, number>> = {
  ArrowDown: EMOJI_SHORTCUT_COLUMNS,
  ArrowUp: -EMOJI_SHORTCUT_COLUMNS,
  ArrowRight: 1,
  ArrowLeft: -1,
};

/** A grid ends at its first and its last item. */
export const moveInGrid: MoveByKey = (key, active, count) => {
  const step = gridSteps[key];
  return step && clamp(active + step, 0, count - 1);
};

/** The element of a row, which the input names to screen readers while it keeps the focus. */
export const optionId = (index: number): string => `composer-option-${index}`;
