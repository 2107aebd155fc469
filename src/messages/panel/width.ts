import { clamp } from "@/lib/clamp";
import { derived } from "@/lib/store/derived";
import { PersistedValue, sizeWithin } from "@/lib/store/persisted-value";
import { rightPanelRange } from "@/shell/navigation/panel-room";

const step = 24;

/** The width of the panel beside a chat in CSS pixels; follows the other windows. */
export const rightPanelWidthStore = new PersistedValue(
  "ulmera:thread-width",
  sizeWithin(rightPanelRange, 420),
);

export const setRightPanelWidth = (px: number): void =>
  rightPanelWidthStore.set(clamp(px, rightPanelRange.min, rightPanelRange.max));

/** For what is laid out anew when the width changes: a few times on the way, not with every pixel. */
export const rightPanelWidthSteppedStore = derived(
  () => Math.round(rightPanelWidthStore.get() / step) * step,
);
