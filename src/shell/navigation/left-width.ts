import { PersistedValue } from "@/lib/store/persisted-value";

export const leftWidthRange = { min: 300, max: 600 };
const usualWidth = 380;

export const clampLeftWidth = (px: number): number =>
  Math.min(leftWidthRange.max, Math.max(leftWidthRange.min, px));

/** The width of the left column in CSS pixels; follows the other tabs. */
export const leftColumnWidth = new PersistedValue<number>("ulmera:left-width", {
  parse: (text) => {
    const px = Number(text);
    return Number.isFinite(px) && px > 0 ? clampLeftWidth(px) : usualWidth;
  },
  format: String,
});

export const setLeftColumnWidth = (px: number): void => leftColumnWidth.set(clampLeftWidth(px));
