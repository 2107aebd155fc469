import type { ReactNode } from "react";
import { cn } from "@/ui/cn";

type IslandProps = {
  /** The living surface, for a call that connects. */
  animated?: boolean;
  /** A band of light while something loads; not on the living surface. */
  shimmer?: boolean;
  /** The classes of the background. */
  surface?: string;
  className?: string;
  innerClassName?: string;
  children: ReactNode;
};

/** A rounded container that floats over what moves beneath. */
export function Island({
  animated = false,
  shimmer = false,
  surface = "floating-island",
  className,
  innerClassName,
  children,
}: IslandProps) {
  return (
    <div
      data-slot="island"
      className={cn(
        "relative overflow-hidden rounded-2xl [--on:hsl(var(--island))]",
        animated ? "noise-surface" : surface,
        shimmer && !animated && "shimmer",
        className,
      )}
    >
      <div className={cn("relative p-2", innerClassName)}>{children}</div>
    </div>
  );
}
