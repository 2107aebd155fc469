import { Play } from "lucide-react";
import { cn } from "@/ui/cn";

/** Lies on a video that plays when it is pressed. */
export const PlayMark = ({ className }: { className?: string }) => (
  <span
    aria-hidden="true"
    className={cn(
      "pointer-events-none relative grid size-12 place-items-center rounded-full bg-overlay/50 text-overlay-foreground backdrop-blur-sm",
      className,
    )}
  >
    <Play className="size-1/2 translate-x-[5%] fill-current stroke-1" />
  </span>
);
