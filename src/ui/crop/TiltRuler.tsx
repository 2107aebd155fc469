/*
 * Shows the tilt as a row of degree marks that slides under a fixed line. Dragging, keys and a
 * double click all end in `change`, which rounds and limits the value before the owner gets it.
 * The ruler keeps no value of its own: it moves only when the owner passes the new one back.
 */
import { type KeyboardEvent, type PointerEvent, useRef } from "react";
import { clamp } from "@/lib/clamp";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { TILT_RANGE_DEG } from "./geometry";

const { min, max } = TILT_RANGE_DEG;
/**
 * Used for drawing and for dragging alike; with two different numbers the marks would slip away
 * from the finger.
 */
const pixelsPerDegree = 6;
/**
 * Degrees between marks with a number, and also the step of the page keys.
 */
const tick = 15;
/**
 * The 1 counts both ends in: from −45 to 45 there would be 91 marks.
 */
const degrees = Array.from({ length: max - min + 1 }, (_, index) => min + index);

type Props = { value: number; onChange: (value: number) => void };

/** A scale that is pulled under a fixed mark. A double click levels the picture again. */
export function TiltRuler({ value, onChange }: Props) {
  const drag = useRef<{ x: number; value: number } | null>(null);
  // Rounding makes small pulls wait for the next whole degree.
  const change = (next: number) => onChange(clamp(Math.round(next), min, max));

  const start = (event: PointerEvent<HTMLElement>) => {
    event.currentTarget.setPointerCapture(event.pointerId);
    drag.current = { x: event.clientX, value };
  };
  const move = (event: PointerEvent) => {
    if (!drag.current) return;
    // Minus, because the scale is pulled and not the line: from 10°, 30 pixels to the right bring
    // 5° under it. The sum starts at the press each time, so rounding errors don't pile up.
    change(drag.current.value - (event.clientX - drag.current.x) / pixelsPerDegree);
  };
  const end = () => {
    drag.current = null;
  };
  const press = (event: KeyboardEvent) => {
    // Steps may leave the range here, since `change` limits them.
    const steps: Record<string, number> = {
      ArrowLeft: value - 1,
      ArrowDown: value - 1,
      ArrowRight: value + 1,
      ArrowUp: value + 1,
      PageDown: value - tick,
      PageUp: value + tick,
      Home: min,
      End: max,
      "0": 0,
    };
    const next = steps[event.key];
    // Compared with undefined because 0 is a real target; other keys, such as Tab, keep their
    // usual effect.
    if (next === undefined) return;
    event.preventDefault();
    change(next);
  };

  // At a value of 10, the mark for 13 stands 18 pixels right of the middle. The number in bold is
  // the nearest multiple of `tick`: 22 gives 15, and 23 gives 30.
  return (
    <div
      role="slider"
      tabIndex={0}
      data-slot="tilt-ruler"
      // Read out as degrees in every language.
      aria-label={`±${max}°`}
      aria-valuemin={min}
      aria-valuemax={max}
      aria-valuenow={value}
      aria-valuetext={`${value}°`}
      onPointerDown={start}
      onPointerMove={move}
      onPointerUp={end}
      onPointerCancel={end}
      onDoubleClick={() => change(0)}
      onKeyDown={press}
      className={cn(
        "relative mx-auto h-9 w-full max-w-md cursor-ew-resize touch-none select-none rounded-lg",
        focusRing,
      )}
    >
      <div className="absolute inset-0 overflow-hidden mask-x-from-82% mask-x-to-100%">
        {degrees.map((degree) => (
          <Mark
            key={degree}
            degree={degree}
            place={(degree - value) * pixelsPerDegree}
            isNear={degree === Math.round(value / tick) * tick}
          />
        ))}
      </div>
      <span className="-translate-x-1/2 absolute bottom-0 left-1/2 h-4.5 w-0.5 rounded-full bg-accent" />
    </div>
  );
}

type MarkProps = {
  degree: number;
  /** Pixels from the middle. */
  place: number;
  /** The nearest of those with a number. */
  isNear: boolean;
};

function Mark({ degree, place, isNear }: MarkProps) {
  // Works below zero as well: −30 % 15 is −0, which equals 0.
  const isLabelled = degree % tick === 0;
  const height = isLabelled ? "h-3.5 bg-foreground/60" : degree % 5 === 0 ? "h-2.5" : "h-1.75";
  return (
    <span
      className={cn("absolute bottom-0.5 left-1/2 w-px bg-foreground/30", height)}
      style={{ translate: `${place}px` }}
    >
      {isLabelled && (
        <span
          className={cn(
            "-translate-x-1/2 absolute bottom-full left-1/2 mb-0.5 text-2xs tabular-nums transition-colors",
            isNear ? "font-semibold text-foreground" : "text-muted-foreground",
          )}
        >
          {degree > 0 ? `+${degree}` : degree < 0 ? `\u2212${-degree}` : degree}
        </span>
      )}
    </span>
  );
}
