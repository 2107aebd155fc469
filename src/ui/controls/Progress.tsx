/*
 * Draws a progress bar by sliding a full-width indicator out to the left inside a clipped track.
 */
import { Progress as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";

/** A bar that is full at 100; without a value it is empty. */
export function Progress({ value, className, ...props }: ComponentProps<typeof Primitive.Root>) {
  // Null and undefined count as 0, so the primitive gets a number either way.
  const percent = value ?? 0;
  // At 30 the indicator moves by -70%, which leaves 30% in view.
  return (
    <Primitive.Root
      data-slot="progress"
      value={percent}
      className={cn("h-1 w-full overflow-hidden rounded-full bg-tint-pressed", className)}
      {...props}
    >
      <Primitive.Indicator
        data-slot="progress-indicator"
        className="size-full rounded-full bg-primary-text transition-transform"
        style={{ transform: `translateX(${percent - 100}%)` }}
      />
    </Primitive.Root>
  );
}
