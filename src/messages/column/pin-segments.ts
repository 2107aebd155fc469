const mostSegments = 4;

/** How many marks stand for the pinned messages, and which is lit: `index` counts from 1. */
export function pinSegments(index: number, total: number): { count: number; active: number } {
  const count = Math.min(total, mostSegments);
  const active =
    total <= mostSegments ? index - 1 : Math.round(((index - 1) / (total - 1)) * (count - 1));
  return { count, active };
}
