import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";

/** A few words on a picture, readable on any. */
export const PictureBadge = ({ className, ...props }: ComponentProps<"span">) => (
  <span
    className={cn(
      "pointer-events-none absolute inline-flex h-5 items-center gap-1 rounded-full bg-overlay/55 px-2 text-[0.6875rem] text-overlay-foreground tabular-nums leading-none",
      className,
    )}
    {...props}
  />
);
