import type { MouseEvent } from "react";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { cycleAudioRate } from "./audio-player";

/** How fast the player plays; a press makes it faster, and in the end normal again. */
export function RateButton({ rate, className }: { rate: number; className?: string }) {
  const press = (event: MouseEvent) => {
    event.stopPropagation();
    cycleAudioRate();
  };
  return (
    <button
      type="button"
      onClick={press}
      className={cn(
        "touchable relative h-4.5 rounded-full bg-foreground/8 px-1.5 font-semibold text-2xs text-primary-text tabular-nums leading-none hover:bg-foreground/12",
        focusRing,
        className,
      )}
    >
      {rate}x
    </button>
  );
}
