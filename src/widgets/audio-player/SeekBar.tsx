import { cn } from "@/ui/cn";
import { seekProps } from "@/ui/controls/seek-props";
import { focusRing } from "@/ui/controls/styles";

type Props = {
  /** From 0 to 1. */
  progress: number;
  onSeek?: (part: number) => void;
  /** Pixels at both sides that can be pressed but show nothing. */
  inset?: number;
  "aria-label": string;
  className?: string;
};

/** A thin line that shows how much was played. The pointer finds more than the line to press. */
export function SeekBar({ progress, onSeek, inset = 0, className, ...props }: Props) {
  return (
    <div
      {...seekProps({ progress, onSeek, inset })}
      data-slot="seek-bar"
      style={{ paddingInline: inset }}
      className={cn("group/seek rounded-sm", onSeek && "cursor-pointer", focusRing, className)}
      {...props}
    >
      <div
        className={cn(
          "relative h-0.5 rounded-full bg-foreground/12 transition-[height]",
          onSeek && "group-hover/seek:h-1",
        )}
      >
        <div className="absolute inset-0 overflow-hidden rounded-full">
          <div
            style={{ transform: `scaleX(${progress})` }}
            className="size-full origin-left bg-accent transition-transform duration-200 ease-linear"
          />
        </div>
        {onSeek && (
          <span
            aria-hidden="true"
            style={{ left: `${progress * 100}%` }}
            className="-translate-x-1/2 -translate-y-1/2 absolute top-1/2 size-2.5 rounded-full bg-accent opacity-0 transition-opacity group-hover/seek:opacity-100"
          />
        )}
      </div>
    </div>
  );
}
