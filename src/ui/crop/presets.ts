import type { TextKey } from "@/i18n/keys";
import type { Size } from "./geometry";

/** An aspect that a picture can be cropped to. */
export type CropPreset = {
  id: string;
  /** A width-to-height ratio, that of the picture itself, or none. */
  value: "free" | "original" | number;
} & ({ labelKey: TextKey; label?: never } | { label: string; labelKey?: never });

export const SQUARE_PRESET: CropPreset = { id: "square", label: "1:1", value: 1 };

const ratio = (width: number, height: number): CropPreset => ({
  id: `${width}:${height}`,
  label: `${width}:${height}`,
  value: width / height,
});

export const CROP_PRESETS: readonly CropPreset[] = [
  { id: "free", labelKey: "ulmera.middle.attachments.editor.free", value: "free" },
  { id: "original", labelKey: "ulmera.middle.attachments.editor.original", value: "original" },
  SQUARE_PRESET,
  ratio(3, 2),
  ratio(2, 3),
  ratio(4, 3),
  ratio(3, 4),
  ratio(16, 9),
  ratio(9, 16),
];

/** The ratio that a preset asks of a picture; null for any. */
export function presetAspect(preset: CropPreset | undefined, { width, height }: Size) {
  const value = preset?.value ?? "free";
  if (value === "free") return null;
  if (value !== "original") return value;
  return height > 0 ? width / height : null;
}
