import { type ClassValue, clsx } from "clsx";
import { extendTailwindMerge } from "tailwind-merge";

// The names that our tokens add to the scales of Tailwind.
const merge = extendTailwindMerge({
  extend: {
    theme: {
      font: ["title"],
      radius: ["stage", "bubble", "bubble-joined"],
      shadow: ["island", "popup", "dialog"],
      ease: ["strip", "slide", "settle", "calendar"],
    },
  },
});

/** Joins class names; of two that set the same thing the later one stays. */
export const cn = (...names: ClassValue[]): string => merge(clsx(names));
