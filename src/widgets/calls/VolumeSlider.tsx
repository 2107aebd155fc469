/*
 * Draws a labelled slider in percent whose track is coloured in zones: the part up to the
 * threshold, and the part beyond it as a warning. `volumeShape` turns the numbers into lengths,
 * and the component lays them out as absolute spans within the track. The value is held by the
 * caller: a move only reports the new number, and the knob follows once it comes back as `value`.
 * If a participant is given, a live level bar lies over the zones.
 */
import { Slider } from "radix-ui";
import { type ReactNode, useId } from "react";
import type { MediaParticipant, TrackSource } from "@/derived/calls/media-room";
import { useAudioLevel } from "@/derived/calls/use-media-room";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";

type Props = {
  /** In percent, up to `max`. */
  value: number;
  onValueChange: (value: number) => void;
  /**
   * Must be above 0, since the lengths are divided by it.
   */
  max: number;
  /** Beyond it sound is made louder than it came, which may hurt. */
  threshold?: number;
  icon: ReactNode;
  label: string;
  /** Whose level is shown in the track. */
  participant?: MediaParticipant;
  /**
   * Has an effect only together with `participant`.
   */
  audioSource?: TrackSource;
};

/** What lies where on the track, in percent of its length, and how wide the knob is. */
export function volumeShape(value: number, max: number, threshold: number) {
  // With value 150, max 200 and threshold 100, the threshold lies at 50, `filled` is 50, `over` is
  // 25 and the knob is 17.5 px wide. With value 40, `filled` is 20, `over` is 0 and the knob is 12
  // px. `filled` and `over` together make the share of the whole value.
  const share = (amount: number) => (amount / max) * 100;
  return {
    threshold: share(threshold),
    filled: share(Math.min(value, threshold)),
    over: share(Math.max(0, value - threshold)),
    thumbPx: 10 + (10 * value) / max,
  };
}

/** How loud something is, with a warning where it's louder than it should be. */
export function VolumeSlider({
  value,
  onValueChange,
  max,
  threshold = max,
  icon,
  label,
  participant,
  audioSource,
}: Props) {
  // Ties the knob to the visible label; a generated id keeps several sliders on one page apart.
  const labelId = useId();
  const shape = volumeShape(value, max, threshold);
  // A value right at the threshold is not over it. Without a threshold it equals `max`, so no
  // value within the range gets the warning.
  const isOver = value > threshold;
  const zone = "absolute inset-y-0";
  return (
    <div
      data-slot="volume-slider"
      className="px-2.5 pt-2 pb-3 text-sm in-data-sheet:px-4 in-data-sheet:py-3 in-data-sheet:text-base"
    >
      <div className="mb-2 flex items-center gap-2 [&_svg]:size-4 [&_svg]:shrink-0 [&_svg]:stroke-2 [&_svg]:text-muted-foreground">
        {icon}
        <span id={labelId} className="min-w-0 flex-1 truncate">
          {label}
        </span>
        <span className={cn("font-semibold tabular-nums", isOver && "text-destructive-text")}>
          {value}%
        </span>
      </div>
      <Slider.Root
        value={[value]}
        max={max}
        step={5}
        onValueChange={([next = 0]) => onValueChange(next)}
        className="relative flex h-5 touch-none select-none items-center"
      >
        <Slider.Track className="relative h-1.5 grow overflow-hidden rounded-full">
          <span
            className={cn(zone, "left-0 bg-primary-text/20")}
            style={{ width: `${shape.threshold}%` }}
          />
          {threshold < max && (
            <span
              className={cn(zone, "right-0 bg-destructive/30")}
              style={{ left: `${shape.threshold}%` }}
            />
          )}
          <span className={cn(zone, "left-0 bg-primary")} style={{ width: `${shape.filled}%` }} />
          {isOver && (
            <span
              className={cn(zone, "bg-destructive")}
              style={{ left: `${shape.threshold}%`, width: `${shape.over}%` }}
            />
          )}
          {participant && <AudioLevelBar participant={participant} source={audioSource} />}
        </Slider.Track>
        <Slider.Thumb
          aria-labelledby={labelId}
          aria-valuetext={`${value}%`}
          className={cn(
            "block cursor-pointer rounded-full shadow-[0_0_0_2px_hsl(var(--popover))] after:absolute after:-inset-3",
            isOver ? "bg-destructive" : "bg-primary",
            focusRing,
          )}
          style={{ width: shape.thumbPx, height: shape.thumbPx }}
        />
      </Slider.Root>
    </div>
  );
}

type LevelProps = { participant: MediaParticipant; source?: TrackSource };

/** How loud the participant is right now; draws itself anew without what stands around it. */
export function AudioLevelBar({ participant, source }: LevelProps) {
  // Used as a horizontal scale from the left edge: 0 shows nothing, 0.4 covers 40% of the track.
  // The span is absolute, so whatever holds it must be positioned.
  const level = useAudioLevel(participant, source);
  return (
    <span
      data-slot="audio-level"
      className="absolute inset-0 origin-left bg-primary-text transition-transform duration-75"
      style={{ transform: `scaleX(${level})` }}
    />
  );
}
