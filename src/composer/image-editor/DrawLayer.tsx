import { type PointerEvent, useLayoutEffect, useRef } from "react";
import { cn } from "@/ui/cn";
import type { Drawing, Pen } from "./drawing";

type Props = {
  drawing: Drawing;
  /** Null while nothing can be drawn. */
  pen: Pen | null;
};

/** Shows a drawing on its picture and lets the pointer go on with it. */
export function DrawLayer({ drawing, pen }: Props) {
  const host = useRef<HTMLDivElement>(null);
  /** The one that draws; a second finger doesn't. */
  const pointer = useRef<number | null>(null);

  useLayoutEffect(() => {
    drawing.canvas.className = "size-full";
    host.current?.replaceChildren(drawing.canvas);
  }, [drawing]);

  const placeOf = (event: { clientX: number; clientY: number }) => {
    const box = drawing.canvas.getBoundingClientRect();
    return {
      x: (event.clientX - box.left) / box.width,
      y: (event.clientY - box.top) / box.height,
    };
  };
  const begin = (event: PointerEvent<HTMLElement>) => {
    if (!pen || pointer.current !== null || event.button !== 0) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    pointer.current = event.pointerId;
    drawing.begin(pen, placeOf(event));
  };
  const move = (event: PointerEvent) => {
    if (event.pointerId !== pointer.current) return;
    // Quick hands: the browser reports once per frame and keeps the places between.
    const places = event.nativeEvent.getCoalescedEvents?.() ?? [];
    for (const place of places.length > 0 ? places : [event]) drawing.extend(placeOf(place));
  };
  const end = (event: PointerEvent) => {
    if (event.pointerId === pointer.current) pointer.current = null;
  };

  return (
    <div
      ref={host}
      data-slot="draw-layer"
      className={cn("absolute inset-0", pen ? "cursor-crosshair" : "pointer-events-none")}
      onPointerDown={begin}
      onPointerMove={move}
      onPointerUp={end}
      onPointerCancel={end}
    />
  );
}
