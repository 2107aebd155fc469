import { type PointerEvent, type RefObject, useRef } from "react";
import { cn } from "@/ui/cn";

type Props = {
  /** The element that the edge belongs to. */
  target: RefObject<HTMLElement | null>;
  side: "left" | "right";
  clamp: (px: number) => number;
  /** Shows where it can be taken, beside what nobody expects to have another width. */
  hasGrip?: boolean;
  /**
   * Called with every width on the way, once a frame, for whoever sets it. Without this the element
   * gets them directly, and nothing is drawn anew.
   */
  onResizing?: (px: number) => void;
  /** Called with the width that the user has let go. */
  onResized: (px: number) => void;
};

type Drag = { startX: number; startWidth: number; width: number; frame: number };

/** An edge that a column is made wider and narrower by. */
export function ResizeEdge({ target, side, clamp, hasGrip, onResizing, onResized }: Props) {
  const drag = useRef<Drag | null>(null);
  const begin = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0 || !target.current) return;
    event.preventDefault();
    event.currentTarget.setPointerCapture(event.pointerId);
    const startWidth = target.current.getBoundingClientRect().width;
    const { clientX: startX } = event;
    drag.current = { startX, startWidth, width: startWidth, frame: 0 };
  };
  const move = ({ clientX }: PointerEvent) => {
    const { current } = drag;
    if (!current) return;
    const travelled = side === "right" ? clientX - current.startX : current.startX - clientX;
    current.width = clamp(current.startWidth + travelled);
    current.frame ||= requestAnimationFrame(() => {
      current.frame = 0;
      if (onResizing) onResizing(current.width);
      else if (target.current) target.current.style.width = `${current.width}px`;
    });
  };
  const end = () => {
    const { current } = drag;
    if (!current || !target.current) return;
    cancelAnimationFrame(current.frame);
    drag.current = null;
    const width = Math.round(current.width);
    if (!onResizing) target.current.style.width = `${width}px`;
    onResized(width);
  };
  return (
    <hr
      aria-orientation="vertical"
      onPointerDown={begin}
      onPointerMove={move}
      onPointerUp={end}
      onPointerCancel={end}
      className={cn(
        "absolute inset-y-0 z-(--level-float) m-0 h-auto w-1.5 border-0 cursor-col-resize touch-none transition-colors duration-150 hover:bg-tint-pressed",
        side === "right" ? "right-0" : "left-0",
        hasGrip &&
          "before:absolute before:top-[calc(50%-18px)] before:left-0.5 before:h-9 before:w-0.5 before:rounded-full before:bg-foreground/25",
      )}
    />
  );
}
