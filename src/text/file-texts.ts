/*
 * Turns a file's size and name into short texts: sizes through number formats kept per language,
 * names by cutting out their middle.
 */
import { wholeEnd, wholeStart } from "./characters";
import { perLanguage } from "./per-language";

/**
 * The position is the number of divisions by 1024, so the order matters.
 */
const units = ["byte", "kilobyte", "megabyte", "gigabyte"] as const;

const formatters = perLanguage((language) => {
  const formatter = (unit: string, maximumFractionDigits: number) =>
    new Intl.NumberFormat(language, {
      style: "unit",
      unit,
      unitDisplay: "short",
      maximumFractionDigits,
    });
  return units.map((unit) => ({ whole: formatter(unit, 0), decimal: formatter(unit, 1) }));
});

/** The size of a file; empty when it has none. */
export function formatBytes(bytes: number | bigint | string): string {
  let value = Number(bytes);
  // Text that isn't a number becomes `NaN` and ends here too.
  if (!Number.isFinite(value) || value <= 0) return "";
  let step = 0;
  // Stops at the last unit, so 3000 gigabytes stay gigabytes.
  while (value >= 1024 && step < units.length - 1) {
    value /= 1024;
    step++;
  }
  const formatter = formatters()[step];
  // One decimal only below 10 and never for bytes: 1536 gives 1.5 kB, 12.4 MB gives 12 MB.
  return (step > 0 && value < 10 ? formatter?.decimal : formatter?.whole)?.format(value) ?? "";
}

/** Shortens a file's name in its middle, so that the extension stays readable. */
export function ellipsizeFileName(name: string, max = 28): string {
  if (name.length <= max) return name;
  const dot = name.lastIndexOf(".");
  // At most six characters with the dot; a dot in first place begins a name, not an extension.
  const extension = dot > 0 && name.length - dot <= 6 ? name.slice(dot) : "";
  const base = name.slice(0, name.length - extension.length);
  // One place is for "…". At least 6 remain, so a very small `max` can be exceeded.
  const room = Math.max(6, max - extension.length - 1);
  // For 40 characters ending in ".pdf", room is 28 - 4 - 1 = 23: 14 at the head, 9 at the tail.
  const head = Math.ceil(room * 0.6);
  return `${wholeStart(base, head)}…${wholeEnd(base, room - head)}${extension}`;
}
