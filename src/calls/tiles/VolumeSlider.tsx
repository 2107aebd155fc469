/*
 * Shows a label, a percentage and a slider whose track is painted in zones. The value belongs to
 * the caller: a move is reported upwards and is seen once the new value comes back. volumeZones
 * turns value, maximum and threshold into shares of the track and a thumb size. The zones lie over
 * each other in the order they are written, so the filled part covers the pale one beneath.
 */
import { Slider } from "radix-ui";
import { type ReactNode, useId } from "react";
import type { MediaParticipant, TrackSource } from "@/media/media-room";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { AudioLevelBar } from "./AudioLevelBar";
import { volumeZones } from "./volume-zones";

type Props = {
  /** In percent. */
  value: number;
  /**
   * Called during the drag, not just at its end, with numbers in steps of 5.
   */
  onValueChange: (value: number) => void;
  /**
   * Also the default for the threshold, so a slider without one has no value within its range that
   * counts as too loud.
   */
  max: number;
  /** From here on the sound gets louder than it is good for. */
  threshold?: number;
  icon: ReactNode;
  label: string;
  /** Whose sound runs through the track while one chooses. */
  participant?: MediaParticipant;
  /**
   * Has no effect without a participant, because the level bar is drawn only for one.
   */
  audioSource?: TrackSource;
};

/** How loud something is, with a red part for what is too much of it. */
export function VolumeSlider({
  value,
  onValueChange,
  max,
  threshold = max,
  icon,
  label,
  participant,
  audioSource = "microphone",
}: Props) {
  // Ties the visible label to the thumb, which is what a screen reader meets. The thumb says the
  // percentage too, so the written one is hidden from it.
  const labelId = useId();
  const { natural, filled, over, thumbPx } = volumeZones(value, max, threshold);
  // The threshold itself is still fine: with 120, the text and thumb turn red at 125, the next
  // step.
  const isOver = value > threshold;
  return (
    <div className="px-2.5 pt-2 pb-3 text-sm in-data-sheet:px-4 in-data-sheet:text-base">
      <div className="mb-3 flex items-center gap-2 [&_svg]:size-4 [&_svg]:shrink-0 [&_svg]:stroke-2 [&_svg]:text-muted-foreground">
        {icon}
        <span id={labelId} className="min-w-0 flex-1">
          {label}
        </span>
        <span
          className={cn("font-semibold tabular-nums", isOver && "text-destructive-text")}
          aria-hidden="true"
        >
          {value}%
        </span>
      </div>
      <Slider.Root
        value={[value]}
        max={max}
        step={5}
        onValueChange={([chosen = 0]) => onValueChange(chosen)}
        className="relative mx-1.25 mb-1 flex h-1.5 cursor-pointer touch-none select-none items-center before:absolute before:inset-x-0 before:-inset-y-3"
      >
        <Slider.Track className="relative h-full grow overflow-hidden rounded-full">
          <Zone to={natural} className="bg-primary-text/20" />
          {natural < 100 && <Zone from={natural} to={100} className="bg-destructive/30" />}
          <Zone to={filled} className="bg-primary" />
          {over > 0 && <Zone from={natural} to={natural + over} className="bg-destructive" />}
          {participant && <AudioLevelBar participant={participant} source={audioSource} />}
        </Slider.Track>
        <Slider.Thumb
          aria-labelledby={labelId}
          aria-valuetext={`${value}%`}
          style={{ width: thumbPx, height: thumbPx }}
          className={cn(
            "block rounded-full ring-2 ring-popover after:absolute after:-inset-3",
            isOver ? "bg-destructive" : "bg-primary",
            focusRing,
          )}
        />
      </Slider.Root>
    </div>
  );
}

type ZoneProps = { from?: number; to: number; className: string };

/**
 * Both ends are percent of the track, counted from its left. From 60 to 75 gives a left of 60% and
 * a width of 15%, so to must not be smaller than from.
 */
const Zone = ({ from = 0, to, className }: ZoneProps) => (
  <span
    className={cn("absolute inset-y-0", className)}
    style={{ left: `${from}%`, width: `${to - from}%` }}
  />
);
