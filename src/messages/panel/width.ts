import { derived } from "@/lib/store/derived";
import { PersistedValue } from "@/lib/store/persisted-value";
import { rightPanelRange } from "@/shell/navigation/panel-room";

const usualWidth = 420;
const step = 24;

const clampWidth = (px: number): number =>
  Math.min(rightPanelRange.max, Math.max(rightPanelRange.min, px));

/** The width of the panel beside a chat in CSS pixels; follows the other windows. */
export const rightPanelWidthStore = new PersistedValue<number>("ulmera:thread-width", {
  parse: (text) => {
    const px = Number(text);
    return Number.isFinite(px) && px > 0 ? clampWidth(px) : usualWidth;
  },
  format: String,
});

export const setRightPanelWidth = (px: number): void => rightPanelWidthStore.set(clampWidth(px));

/** For what is laid out anew when the width changes: a few times on the way, not with every pixel. */
export const rightPanelWidthSteppedStore = derived(
  () => Math.round(rightPanelWidthStore.get() / step) * step,
);
