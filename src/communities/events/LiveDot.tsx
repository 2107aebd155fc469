import { cn } from "@/ui/cn";

/** Something is on right now. */
export const LiveDot = ({ className }: { className?: string }) => (
  <span
    aria-hidden="true"
    className={cn(
      "inline-block size-2 shrink-0 rounded-full bg-tile-speaking ring-4 ring-tile-speaking/25 motion-safe:animate-pulse",
      className,
    )}
  />
);
