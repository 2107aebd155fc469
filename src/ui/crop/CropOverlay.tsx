/*
 * Draws the crop rectangle over the picture and lets its corners be dragged. The crop is kept in
 * picture pixels and multiplied by the stage's scale for drawing; a drag goes the other way, from
 * screen pixels back to picture pixels. A press stores its place and the crop of that moment,
 * later moves are measured from there, and release or cancel forgets them. The new rectangle goes
 * to `setCrop`, so the frame moves when `cropping` comes back changed.
 */
import { type PointerEvent, useRef } from "react";
import { cn } from "@/ui/cn";
import { type Corner, dragCorner, type Point, type Rect } from "./geometry";
import type { Cropping } from "./use-cropping";

type Props = {
  cropping: Cropping;
  /** Has corners to drag; never with `round`. */
  interactive?: boolean;
  round?: boolean;
};

/**
 * `left` and `top` tell `dragCorner` which sides follow the pointer; false means the right or the
 * bottom one. Each handle is 1.5rem wide and hangs out by half of that, so a finger can catch it
 * from both sides of the line.
 */
const corners: (Corner & { place: string; mark: string })[] = [
  {
    left: true,
    top: true,
    place: "-top-3 -left-3 cursor-nwse-resize",
    mark: "top-2.5 left-2.5 border-t-3 border-l-3",
  },
  {
    left: false,
    top: true,
    place: "-top-3 -right-3 cursor-nesw-resize",
    mark: "top-2.5 right-2.5 border-t-3 border-r-3",
  },
  {
    left: true,
    top: false,
    place: "-bottom-3 -left-3 cursor-nesw-resize",
    mark: "bottom-2.5 left-2.5 border-b-3 border-l-3",
  },
  {
    left: false,
    top: false,
    place: "-right-3 -bottom-3 cursor-nwse-resize",
    mark: "right-2.5 bottom-2.5 border-r-3 border-b-3",
  },
];

/** The frame that a picture is cropped to; what lies outside is dimmed. */
export function CropOverlay({ cropping, interactive = true, round = false }: Props) {
  const { crop, aspect, bounds } = cropping;
  const { scale } = cropping.stage.frame;
  // Holds the crop as it was at the press. Measuring from the current crop would add the whole
  // distance again at every move.
  const drag = useRef<{ at: Point; crop: Rect } | null>(null);

  const start = (event: PointerEvent<HTMLElement>) => {
    event.preventDefault();
    // The frame lies inside the stage, whose own pointer handlers move the picture; without this a
    // pulled corner would drag the picture along.
    event.stopPropagation();
    // Keeps the moves coming to this corner when the pointer runs ahead of it.
    event.currentTarget.setPointerCapture(event.pointerId);
    drag.current = { at: { x: event.clientX, y: event.clientY }, crop };
  };
  const move = (event: PointerEvent, corner: Corner) => {
    // A mouse that merely passes over a corner sends moves, too.
    if (!drag.current) return;
    // At a scale of 0.2, 50 pixels on the screen are 250 in the picture.
    const distance = {
      x: (event.clientX - drag.current.at.x) / scale,
      y: (event.clientY - drag.current.at.y) / scale,
    };
    cropping.setCrop(dragCorner(drag.current.crop, corner, distance, aspect, bounds));
  };
  const end = () => {
    drag.current = null;
  };

  return (
    <div
      data-slot="crop-overlay"
      className={cn(
        "pointer-events-none absolute border border-overlay-foreground/80",
        round
          ? "rounded-[50%] shadow-[0_0_0_200vmax_hsl(var(--overlay)/0.6)]"
          : "shadow-[0_0_0_200vmax_hsl(var(--overlay)/0.5)]",
      )}
      style={{
        left: crop.x * scale,
        top: crop.y * scale,
        width: crop.width * scale,
        height: crop.height * scale,
      }}
    >
      {!round && interactive && <Thirds />}
      {!round &&
        interactive &&
        corners.map((corner) => (
          <span
            key={corner.place}
            data-slot="crop-corner"
            className={cn("pointer-events-auto absolute size-6 touch-none", corner.place)}
            onPointerDown={start}
            onPointerMove={(event) => move(event, corner)}
            onPointerUp={end}
            onPointerCancel={end}
          >
            <span className={cn("absolute size-4 border-overlay-foreground", corner.mark)} />
          </span>
        ))}
    </div>
  );
}

/** Lines at one and two thirds of each side. */
function Thirds() {
  // The class names stand here in full because Tailwind finds them by reading the source. Their
  // beginning decides the direction: "left" gives an upright line, "top" a level one.
  return ["left-1/3", "left-2/3", "top-1/3", "top-2/3"].map((place) => (
    <span
      key={place}
      className={cn(
        "absolute bg-overlay-foreground/35",
        place.startsWith("left") ? "inset-y-0 w-px" : "inset-x-0 h-px",
        place,
      )}
    />
  ));
}
