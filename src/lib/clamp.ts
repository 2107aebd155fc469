/** The nearest number within these bounds; the lower one where they cross, as in a narrow window. */
export const clamp = (value: number, min: number, max: number): number =>
  Math.max(min, Math.min(max, value));
