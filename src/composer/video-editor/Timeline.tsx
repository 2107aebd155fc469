/*
 * Draws a strip of video frames and turns pointer and key input into seek times and trimmed
 * ranges. Range and position aren't kept here: they come in as props, and changes leave through
 * onRangeChange and onSeek. A pointer event passes through dragging and timeAt, then goes straight
 * to onSeek when the strip was pressed, or through trim and moveEnd when a handle is dragged.
 */
import { type KeyboardEvent, type PointerEvent, useRef } from "react";
import { clamp } from "@/lib/clamp";
import { formatPlayClock } from "@/text/clocks";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { moveEnd, type TrimRange } from "./trim-range";
import { FILMSTRIP_FRAMES } from "./use-filmstrip";

/**
 * Seconds that one press of an arrow key moves a handle.
 */
const keyStep = 0.1;

type Props = {
  /**
   * May hold fewer pictures than FILMSTRIP_FRAMES; a place without one shows only the tint behind
   * it.
   */
  frames: readonly string[];
  duration: number;
  range: TrimRange;
  onRangeChange: (range: TrimRange) => void;
  position: number;
  onSeek: (time: number) => void;
  /** The frame that stands for the video; null until one is chosen. */
  cover: number | null;
};

/** The whole video in small pictures, with the part that is kept in a frame. */
export function Timeline({
  frames,
  duration,
  range,
  onRangeChange,
  position,
  onSeek,
  cover,
}: Props) {
  const strip = useRef<HTMLDivElement>(null);
  // With a duration of 0 the division would give NaN, so everything sits at 0% until the length is
  // known. Otherwise 2.5 of 10 s gives 25%.
  const percent = (time: number) => `${duration > 0 ? (time / duration) * 100 : 0}%`;
  // A captured pointer can leave the strip, hence the clamp. On a strip 400 px wide that begins at
  // 100, an x of 300 in a 10 s video gives 5 s, and an x of 600 gives 10 s.
  const timeAt = ({ clientX }: PointerEvent) => {
    const box = strip.current?.getBoundingClientRect();
    if (!box) return 0;
    return clamp((clientX - box.left) / box.width, 0, 1) * duration;
  };
  // Seeks to the end that moveEnd allowed, not to the time asked for, so the picture matches the
  // handle. With 2 to 5 s kept, dragging the start to 9 sets and shows 4.5.
  const trim = (end: keyof TrimRange, time: number) => {
    const next = moveEnd(range, end, time, duration);
    onRangeChange(next);
    onSeek(next[end]);
  };

  return (
    <div
      ref={strip}
      data-slot="timeline"
      className="relative h-12 cursor-pointer touch-none select-none rounded-md"
      {...dragging((event) => onSeek(timeAt(event)))}
    >
      <div className="flex h-full overflow-hidden rounded-md bg-tint-rest">
        {Array.from({ length: FILMSTRIP_FRAMES }, (_, index) => (
          <span
            // biome-ignore lint/suspicious/noArrayIndexKey: a frame is its place
            key={index}
            className="flex-1 bg-center bg-cover"
            style={frames[index] ? { backgroundImage: `url("${frames[index]}")` } : undefined}
          />
        ))}
      </div>
      <span
        className="absolute inset-y-0 left-0 bg-popover/75"
        style={{ width: percent(range.start) }}
      />
      <span
        className="absolute inset-y-0 right-0 bg-popover/75"
        style={{ width: percent(duration - range.end) }}
      />
      <div
        className="pointer-events-none absolute inset-y-0 rounded-md inset-ring-2 inset-ring-primary-text"
        style={{ left: percent(range.start), right: percent(duration - range.end) }}
      >
        {(["start", "end"] as const).map((end) => (
          <Handle
            key={end}
            end={end}
            time={range[end]}
            duration={duration}
            onMove={(time) => trim(end, time)}
            timeAt={timeAt}
          />
        ))}
      </div>
      <span
        className="-inset-y-1 pointer-events-none absolute w-0.5 rounded-full bg-overlay-foreground ring-1 ring-overlay/30"
        style={{ left: percent(position) }}
      />
      {cover !== null && (
        <span
          data-slot="cover-mark"
          className="-top-2.5 -ml-1 pointer-events-none absolute size-2 rotate-45 rounded-[2px] bg-accent"
          style={{ left: percent(cover) }}
        />
      )}
    </div>
  );
}

type HandleProps = {
  end: keyof TrimRange;
  time: number;
  duration: number;
  onMove: (time: number) => void;
  /**
   * Comes from the timeline because the time depends on the strip's box; the handle's own box is
   * only a few pixels wide.
   */
  timeAt: (event: PointerEvent) => number;
};

function Handle({ end, time, duration, onMove, timeAt }: HandleProps) {
  const press = (event: KeyboardEvent) => {
    const steps: Record<string, number> = { ArrowLeft: -keyStep, ArrowRight: keyStep };
    const step = steps[event.key];
    // Other keys keep their default action, so Tab still moves the focus on.
    if (step === undefined) return;
    event.preventDefault();
    // The sum may fall outside the video; moveEnd puts it right. ArrowLeft at a start of 0 asks
    // for -0.1 and gets 0.
    onMove(time + step);
  };
  return (
    <span
      role="slider"
      tabIndex={0}
      // Read out as "at least" and "at most" in every language.
      aria-label={end === "start" ? "≥" : "≤"}
      aria-valuemin={0}
      aria-valuemax={duration}
      aria-valuenow={time}
      aria-valuetext={formatPlayClock(time)}
      onKeyDown={press}
      {...dragging((event, isMove) => isMove && onMove(timeAt(event)))}
      className={cn(
        "pointer-events-auto absolute inset-y-0 grid w-3 cursor-ew-resize touch-none place-items-center bg-primary-text before:h-3.5 before:w-0.5 before:rounded-full before:bg-popover after:absolute after:-inset-x-2 after:inset-y-0",
        end === "start" ? "left-0 rounded-l-md" : "right-0 rounded-r-md",
        focusRing,
      )}
    />
  );
}

/** Follows a pointer from its press on, wherever it goes. */
function dragging(follow: (event: PointerEvent, isMove: boolean) => void) {
  return {
    onPointerDown: (event: PointerEvent) => {
      if (event.button !== 0) return;
      // A handle lies on the timeline, which would seek.
      event.stopPropagation();
      // Later moves reach this element even when the pointer is outside it. The capture is also
      // the only record that a drag is on, and the browser releases it when the pointer goes up,
      // so no handler for that is needed.
      event.currentTarget.setPointerCapture(event.pointerId);
      // The strip seeks on the press itself. A handle ignores it and waits for a move, so a mere
      // click on it leaves the range alone.
      follow(event, false);
    },
    onPointerMove: (event: PointerEvent) => {
      // Without a capture the pointer is only hovering, and nothing may follow it.
      if (!event.currentTarget.hasPointerCapture(event.pointerId)) return;
      event.stopPropagation();
      follow(event, true);
    },
  };
}
