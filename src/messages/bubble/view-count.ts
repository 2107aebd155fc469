/** "999", "1.2K", "12K", "1.0M". */
export function formatViewCount(count: number): string {
  if (count < 1000) return String(count);
  if (count >= 1_000_000) return `${rounded(count / 1_000_000, 1)}M`;
  return `${rounded(count / 1000, count < 10_000 ? 1 : 0)}K`;
}

/** Halves go up, which `toFixed` alone doesn't promise. */
const rounded = (value: number, digits: number): string =>
  (Math.round(value * 10 ** digits) / 10 ** digits).toFixed(digits);
