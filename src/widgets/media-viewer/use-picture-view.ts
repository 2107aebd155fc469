/*
 * Holds the zoom and pan of the shown picture and turns wheel, touch and pointer input into
 * changes of them. Wheel and touch listeners are put on `area` by effects, while dragging works
 * through `dragProps`, which the caller spreads on an element. A picture at its least zoom can be
 * swiped to another one, and an enlarged one is dragged instead. Gestures under way live in refs,
 * as they change nothing on the screen by themselves.
 */
import { type PointerEvent, useCallback, useEffect, useEffectEvent, useRef, useState } from "react";
import { MIN_ZOOM, type PictureView, swipeStep, wholePicture, zoomByWheel, zoomTo } from "./zoom";

/** Where a drag began: the pointer, and how far the picture was moved then. */
type Drag = { readonly pointer: PictureView["pan"]; readonly pan: PictureView["pan"] };

/** What fingers began: one that pushes the whole picture aside, or two that enlarge it. */
type Touching =
  | { readonly by: "swipe"; readonly x: number; readonly y: number; readonly at: number }
  | { readonly by: "pinch"; readonly apart: number; readonly zoom: number };

/** There a finger moves the time of a video. */
const videoControlsPx = 80;

/**
 * The target of a touch stays the element where it began. With the video's bottom edge at 600,
 * touches below 520 count as on the controls and begin no swipe.
 */
const isOnControls = ({ target, clientY }: Touch): boolean =>
  target instanceof HTMLVideoElement &&
  clientY > target.getBoundingClientRect().bottom - videoControlsPx;

const distance = (one: Touch, two: Touch): number =>
  Math.hypot(one.clientX - two.clientX, one.clientY - two.clientY);

/**
 * How the picture lies, and what the buttons, the wheel or fingers over `area` and a drag make of it.
 * `onStep` turns to another picture.
 */
export function usePictureView(area: HTMLElement | null, onStep: (by: number) => void) {
  const [view, setView] = useState(wholePicture);
  const drag = useRef<Drag | null>(null);
  const reset = useCallback(() => setView(wholePicture), []);
  // Steps from the latest state, so quick presses add up even before a render.
  const zoomBy = (step: number) => setView((last) => zoomTo(last, last.zoom + step));

  useEffect(() => {
    const turn = (event: WheelEvent) => {
      event.preventDefault();
      setView((last) => zoomByWheel(last, event.deltaY));
    };
    // React's own listeners can't keep the page from scrolling.
    area?.addEventListener("wheel", turn, { passive: false });
    return () => area?.removeEventListener("wheel", turn);
  }, [area]);

  const touching = useRef<Touching | null>(null);
  // An effect event sees the `view` and `onStep` of the latest render, so the listeners needn't be
  // attached anew when these change.
  const touch = useEffectEvent((event: TouchEvent) => {
    const [one, two] = event.touches;
    const begun = touching.current;
    if (event.type === "touchstart") {
      // Every further finger starts the gesture over, so a second one turns a swipe into a pinch.
      touching.current = null;
      if (one && two) {
        // The first finger may already be dragging an enlarged picture, and its moves would shift
        // the pan during the pinch.
        drag.current = null;
        touching.current = { by: "pinch", apart: distance(one, two), zoom: view.zoom };
      } else if (one && view.zoom <= MIN_ZOOM && !isOnControls(one)) {
        touching.current = { by: "swipe", x: one.clientX, y: one.clientY, at: event.timeStamp };
      }
    } else if (event.type === "touchmove") {
      if (begun?.by === "pinch" && one && two) {
        // Measured from the start of the pinch, not from the last move: fingers that go from 100
        // to 150 pixels apart take a zoom of 2 to 3.
        setView((last) => zoomTo(last, (begun.zoom * distance(one, two)) / begun.apart));
      } else if (begun?.by === "swipe" && one) {
        // The picture follows sideways only. The way up or down still counts when the finger
        // lifts.
        setView({ zoom: MIN_ZOOM, pan: { x: one.clientX - begun.x, y: 0 } });
      }
    } else {
      // Lifting one finger ends a pinch as well, and the other does nothing until a new touch
      // starts.
      touching.current = null;
      const [last] = event.changedTouches;
      if (begun?.by !== "swipe" || !last) return;
      reset();
      const moved = { x: last.clientX - begun.x, y: last.clientY - begun.y };
      const step = swipeStep(moved, event.timeStamp - begun.at, innerWidth);
      // A cancelled touch puts the picture back too, but never turns to another.
      if (step !== 0 && event.type === "touchend") onStep(step);
    }
  });
  useEffect(() => {
    if (!area) return;
    const ending = new AbortController();
    const options = { passive: true, signal: ending.signal };
    for (const type of ["touchstart", "touchmove", "touchend", "touchcancel"] as const) {
      area.addEventListener(type, (event) => touch(event), options);
    }
    return () => ending.abort();
  }, [area]);

  const endDrag = () => {
    drag.current = null;
  };
  const dragProps = {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      // Left to bubble, as a whole picture has nothing to drag.
      if (view.zoom <= MIN_ZOOM) return;
      event.stopPropagation();
      // Keeps moves and the release coming here when the pointer leaves the element, so that the
      // drag ends.
      event.currentTarget.setPointerCapture(event.pointerId);
      drag.current = { pointer: { x: event.clientX, y: event.clientY }, pan: view.pan };
    },
    onPointerMove({ clientX, clientY }: PointerEvent) {
      if (!drag.current) return;
      const { pointer, pan } = drag.current;
      // Adds the whole way since the press to the pan of that moment: from 100 to 130 with a pan
      // of 5 gives 35.
      setView(({ zoom }) => ({
        zoom,
        pan: { x: pan.x + clientX - pointer.x, y: pan.y + clientY - pointer.y },
      }));
    },
    onPointerUp: endDrag,
    onPointerCancel: endDrag,
  };
  return { view, reset, zoomBy, dragProps };
}
