import { type PointerEvent, type Ref, useEffect, useEffectEvent, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { OverlayLevelContext, overlayLevels } from "@/ui/overlays/overlay-level";
import {
  FLOATING_ASPECT,
  FLOATING_WIDTH,
  type FloatingPlace,
  floatingDefaultPosition,
  type Handle,
  keepInPage,
  type PageSize,
  resizeFloating,
} from "./floating-place";

type Props = {
  active: boolean;
  /** Gets the element that the window shows its content in. */
  containerRefCallback: Ref<HTMLDivElement>;
};

/** A small window over the whole app, with dialogs and all. It can be moved and resized. */
export function FloatingCallWindow({ active, containerRefCallback }: Props) {
  return active && createPortal(<FloatingWindow content={containerRefCallback} />, document.body);
}

function pageSize(): PageSize {
  const style = getComputedStyle(document.documentElement);
  const heights = ["--titlebar-h", "--safe-top"].map((name) => style.getPropertyValue(name));
  const top = heights.reduce((sum, height) => sum + (Number.parseFloat(height) || 0), 0);
  return { width: innerWidth, height: innerHeight, top };
}

const styleOf = ({ x, y, width }: FloatingPlace) => ({
  translate: `${x}px ${y}px`,
  width: `${width}px`,
  height: `${width * FLOATING_ASPECT}px`,
});

function FloatingWindow({ content }: { content: Ref<HTMLDivElement> }) {
  const frame = useRef<HTMLDivElement>(null);
  const [start] = useState<FloatingPlace>(() => ({
    ...floatingDefaultPosition(FLOATING_WIDTH, pageSize()),
    width: FLOATING_WIDTH,
  }));
  const place = useRef(start);
  /** Written to the element itself: what the window shows isn't drawn anew on the way. */
  const put = (next: FloatingPlace) => {
    place.current = next;
    Object.assign(frame.current?.style ?? {}, styleOf(next));
  };
  const stayInPage = useEffectEvent(() => put(keepInPage(place.current, pageSize())));
  useEffect(() => {
    const follow = () => stayInPage();
    addEventListener("resize", follow);
    return () => removeEventListener("resize", follow);
  }, []);

  const move = (event: PointerEvent) => {
    // A picture that is looked at closely is moved inside of the window.
    if ((event.target as Element).closest("[data-zoomed]")) return;
    const from = place.current;
    followPointer(event, (dx, dy) =>
      put(keepInPage({ ...from, x: from.x + dx, y: from.y + dy }, pageSize())),
    );
  };
  const resize = (event: PointerEvent, handle: Handle) => {
    event.stopPropagation();
    const from = place.current;
    followPointer(event, (dx, dy) => put(resizeFloating(from, handle, dx, dy, pageSize())));
  };
  return (
    <OverlayLevelContext value={overlayLevels.floatingCall}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: only its place changes */}
      <div
        ref={frame}
        data-above-dialogs=""
        onPointerDown={move}
        // The browser would drag a picture or a link away.
        onDragStart={(event) => event.preventDefault()}
        style={{ ...styleOf(start), zIndex: overlayLevels.floatingCall }}
        // A dialog switches the rest of the page off, but not a call.
        className="group pointer-events-auto fixed top-0 left-0 touch-none select-none rounded-2xl bg-tile shadow-dialog ring-1 ring-border-strong"
      >
        {/* Cut by itself: the handles reach into the corners. */}
        <div ref={content} className="size-full overflow-hidden rounded-[inherit]" />
        <span
          aria-hidden="true"
          className="-translate-x-1/2 pointer-events-none absolute top-1 left-1/2 h-0.75 w-8 rounded-full bg-white/85 opacity-0 transition-opacity group-hover:opacity-100"
        />
        {handles.map(([handle, style]) => (
          <span
            key={handle}
            data-handle={handle}
            onPointerDown={(event) => resize(event, handle)}
            className={`absolute ${style}`}
          />
        ))}
      </div>
    </OverlayLevelContext>
  );
}

const handles: readonly (readonly [Handle, string])[] = [
  ["top", "inset-x-4 top-0 h-2 cursor-ns-resize"],
  ["bottom", "inset-x-4 bottom-0 h-2 cursor-ns-resize"],
  ["left", "inset-y-4 left-0 w-2 cursor-ew-resize"],
  ["right", "inset-y-4 right-0 w-2 cursor-ew-resize"],
  ["top-left", "top-0 left-0 size-4 cursor-nwse-resize"],
  ["top-right", "top-0 right-0 size-4 cursor-nesw-resize"],
  ["bottom-left", "bottom-0 left-0 size-4 cursor-nesw-resize"],
  ["bottom-right", "right-0 bottom-0 size-4 cursor-nwse-resize"],
];

/** Up to here a press is a click, however unsteady the hand. */
const leastTravelPx = 4;

/** Tells how far the pointer has come since it was pressed, until it is let go. */
function followPointer(
  { button, pointerId, clientX, clientY }: PointerEvent,
  onMove: (dx: number, dy: number) => void,
): void {
  if (button !== 0) return;
  let hasMoved = false;
  const listening = new AbortController();
  const { signal } = listening;
  const options = { signal, capture: true };
  addEventListener(
    "pointermove",
    (event) => {
      if (event.pointerId !== pointerId) return;
      const [dx, dy] = [event.clientX - clientX, event.clientY - clientY];
      hasMoved ||= Math.abs(dx) + Math.abs(dy) > leastTravelPx;
      if (hasMoved) onMove(dx, dy);
    },
    options,
  );
  const end = (event: globalThis.PointerEvent) => {
    if (event.pointerId !== pointerId) return;
    listening.abort();
    if (hasMoved) swallowClick();
  };
  addEventListener("pointerup", end, options);
  addEventListener("pointercancel", end, options);
}

/** The click that ends a drag presses nothing. It comes at once, or not at all. */
function swallowClick(): void {
  const swallow = (event: MouseEvent) => {
    event.preventDefault();
    event.stopPropagation();
  };
  addEventListener("click", swallow, { capture: true, once: true });
  setTimeout(() => removeEventListener("click", swallow, true));
}
