import { PersistedValue } from "@/lib/store/persisted-value";

export const textScaleRange = { min: 0.85, max: 1.3 };

const clamp = (scale: number) => Math.min(textScaleRange.max, Math.max(textScaleRange.min, scale));

/** The size of all interface text; 1 is the normal one. Follows the other tabs. */
export const textScaleStore = new PersistedValue<number>("ulmera:text-scale", {
  parse: (text) => {
    const scale = Number(text);
    return Number.isFinite(scale) && scale > 0 ? clamp(scale) : 1;
  },
  format: String,
});

export const setTextScale = (scale: number): void => textScaleStore.set(clamp(scale));

if (typeof document !== "undefined") {
  textScaleStore.subscribe((scale) =>
    document.documentElement.style.setProperty("--text-scale", String(scale)),
  );
}
