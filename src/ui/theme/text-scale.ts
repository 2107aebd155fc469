import { clamp } from "@/lib/clamp";
import { PersistedValue, sizeWithin } from "@/lib/store/persisted-value";

export const textScaleRange = { min: 0.85, max: 1.3 };

/** The size of all interface text; 1 is the normal one. Follows the other tabs. */
export const textScaleStore = new PersistedValue(
  "ulmera:text-scale",
  sizeWithin(textScaleRange, 1),
);

export const setTextScale = (scale: number): void =>
  textScaleStore.set(clamp(scale, textScaleRange.min, textScaleRange.max));

if (typeof document !== "undefined") {
  textScaleStore.subscribe((scale) =>
    document.documentElement.style.setProperty("--text-scale", String(scale)),
  );
}
