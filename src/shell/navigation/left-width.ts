import { clamp } from "@/lib/clamp";
import { PersistedValue, sizeWithin } from "@/lib/store/persisted-value";

export const leftWidthRange = { min: 300, max: 600 };

export const clampLeftWidth = (px: number): number =>
  clamp(px, leftWidthRange.min, leftWidthRange.max);

/** The width of the left column in CSS pixels; follows the other tabs. */
export const leftColumnWidth = new PersistedValue(
  "ulmera:left-width",
  sizeWithin(leftWidthRange, 380),
);

export const setLeftColumnWidth = (px: number): void => leftColumnWidth.set(clampLeftWidth(px));
