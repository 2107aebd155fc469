import { cn } from "@/ui/cn";

/** The surface of menus and popovers. */
export const popupSurface =
  "rounded-xl bg-popover [--on:hsl(var(--popover))] text-popover-foreground text-sm shadow-popup inset-ring-1 inset-ring-island-edge/70 outline-hidden";

/** A popup beside what opened it; it scrolls where the window is too low for it. */
export const popupList = cn(
  "popup-motion popup-slide max-h-(--radix-popper-available-height) overflow-y-auto p-1.5",
  popupSurface,
);

/** As wide as the longest label, within limits. */
export const actionMenuWidth = "min-w-56 max-w-80";

/** A row of a popup menu. Icons stand before the label. */
export const popupRow = [
  "relative flex min-h-10 cursor-pointer select-none items-center gap-3 rounded-sm px-2.5 text-sm outline-hidden",
  "focus-visible:shadow-none data-highlighted:bg-tint-pressed data-[state=open]:bg-tint-hover",
  "data-disabled:pointer-events-none data-disabled:opacity-50",
  "[&_svg]:pointer-events-none [&_svg]:size-4 [&_svg]:shrink-0 [&_svg]:stroke-2 [&>svg:first-child]:text-muted-foreground",
  "data-inset:pl-9.5",
  "data-[variant=destructive]:text-destructive-text data-[variant=destructive]:[&>svg:first-child]:text-current",
].join(" ");

/** Rows that can be checked are lower, with room for the mark at the end. */
export const popupCheckRow = "min-h-9 pr-9";
export const popupCheckMark = "absolute right-2.5 text-primary-text";

/** A row of a sheet, for a finger. */
export const sheetRow = [
  "flex min-h-12 w-full shrink-0 select-none items-center gap-4 rounded-xl px-4 text-left text-base",
  "hover:bg-tint-hover active:bg-tint-pressed disabled:pointer-events-none disabled:opacity-50",
  "aria-disabled:pointer-events-none aria-disabled:opacity-50",
  "[&_svg]:pointer-events-none [&_svg]:size-5 [&_svg]:shrink-0 [&>svg]:text-muted-foreground",
  "data-[variant=destructive]:text-destructive-text data-[variant=destructive]:[&>svg]:text-current",
].join(" ");

export const menuLine = "mx-2.5 my-1.5 h-px shrink-0 bg-border";

export const menuCaption =
  "px-2.5 pt-2 pb-1 font-bold text-muted-foreground text-xs uppercase tracking-wider data-inset:pl-9.5";
