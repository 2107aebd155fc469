/*
 * Draws a key's label as a small cap, hidden on coarse pointers.
 */
import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";

/** The cap of a key; where fingers point there are none. */
export function Kbd({ className, ...props }: ComponentProps<"kbd">) {
  // Within a tooltip it takes the surrounding text colour and a tint of the page background
  // instead of its usual muted pair.
  return (
    <kbd
      data-slot="kbd"
      className={cn(
        "pointer-events-none inline-flex pointer-coarse:hidden h-5 min-w-5 select-none items-center justify-center rounded-[5px] bg-tint-pressed px-1.25 font-sans font-semibold text-2xs text-muted-foreground",
        "in-data-[slot=tooltip-content]:bg-background/15 in-data-[slot=tooltip-content]:text-inherit",
        className,
      )}
      {...props}
    />
  );
}
