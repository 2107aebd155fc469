import {
  type KeyboardEvent,
  type PointerEvent,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from "react";
import {
  clampPan,
  type Frame,
  moveView,
  type Point,
  type Rect,
  restingView,
  type Size,
  type View,
} from "./geometry";

const wheelZoom = 0.0015;
const keyZoom = 1.1;
const keyStep = 24;

const between = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });
const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y);

/** Where the fingers or the mouse were when the set of pressed pointers last changed. */
type Gesture = { view: View; middle: Point; spread: number };

/**
 * The area in which a picture lies under its frame: fits the picture in, and lets wheel, fingers,
 * mouse and keys move it.
 */
export function useStage(bounds: Size, crop: Rect) {
  const [stage, setStage] = useState<HTMLElement | null>(null);
  const [room, setRoom] = useState<Size>({ width: 0, height: 0 });
  const [moved, setView] = useState<View>(restingView);
  const pointers = useRef(new Map<number, Point>());
  const gesture = useRef<Gesture | null>(null);

  const isKnown = room.width > 0 && bounds.width > 0;
  const scale = isKnown ? Math.min(room.width / bounds.width, room.height / bounds.height) : 0;
  const frame: Frame = { bounds, scale, crop };
  // The frame may have changed since the picture was moved.
  const view: View = { zoom: moved.zoom, pan: clampPan(frame, moved.zoom, moved.pan) };

  useEffect(() => {
    if (!stage) return;
    const observer = new ResizeObserver(() =>
      setRoom({ width: stage.clientWidth, height: stage.clientHeight }),
    );
    observer.observe(stage);
    return () => observer.disconnect();
  }, [stage]);

  /** Counted from the middle of the stage. */
  const placeOf = (event: { clientX: number; clientY: number }): Point => {
    const box = stage?.getBoundingClientRect();
    if (!box) return { x: 0, y: 0 };
    return {
      x: event.clientX - box.left - box.width / 2,
      y: event.clientY - box.top - box.height / 2,
    };
  };

  const zoomByWheel = useEffectEvent((event: WheelEvent) => {
    event.preventDefault();
    const place = placeOf(event);
    const growth = Math.exp(-wheelZoom * event.deltaY);
    // From the newest view: several turns may come before the next drawing.
    setView((last) => moveView(frame, last, place, place, last.zoom * growth));
  });
  useEffect(() => {
    if (!stage) return;
    // Not through React, whose wheel listeners can't keep the page from scrolling.
    const listener = (event: WheelEvent) => zoomByWheel(event);
    stage.addEventListener("wheel", listener, { passive: false });
    return () => stage.removeEventListener("wheel", listener);
  }, [stage]);

  const pressed = () => {
    const [first, second] = [...pointers.current.values()];
    if (!first) return null;
    if (!second) return { middle: first, spread: 0 };
    return { middle: between(first, second), spread: distance(first, second) };
  };

  /** A finger that comes or goes begins a new gesture, so that the picture never jumps. */
  const restart = () => {
    const now = pressed();
    gesture.current = now && { view, ...now };
  };
  const press = (event: PointerEvent<HTMLElement>) => {
    event.currentTarget.setPointerCapture(event.pointerId);
    pointers.current.set(event.pointerId, placeOf(event));
    restart();
  };
  const move = (event: PointerEvent) => {
    if (!pointers.current.has(event.pointerId)) return;
    pointers.current.set(event.pointerId, placeOf(event));
    const [from, now] = [gesture.current, pressed()];
    if (!from || !now) return;
    const growth = from.spread > 0 ? now.spread / from.spread : 1;
    setView(moveView(frame, from.view, from.middle, now.middle, from.view.zoom * growth));
  };
  const release = (event: PointerEvent) => {
    pointers.current.delete(event.pointerId);
    restart();
  };

  const moveByKey = (event: KeyboardEvent) => {
    const steps: Record<string, [x: number, y: number, growth: number]> = {
      ArrowLeft: [keyStep, 0, 1],
      ArrowRight: [-keyStep, 0, 1],
      ArrowUp: [0, keyStep, 1],
      ArrowDown: [0, -keyStep, 1],
      "+": [0, 0, keyZoom],
      "=": [0, 0, keyZoom],
      "-": [0, 0, 1 / keyZoom],
    };
    const step = steps[event.key];
    if (!step || event.ctrlKey || event.metaKey) return;
    event.preventDefault();
    const [x, y, growth] = step;
    setView((last) => moveView(frame, last, { x: 0, y: 0 }, { x, y }, last.zoom * growth));
  };

  return {
    stageRef: setStage,
    frame,
    view,
    reset: () => setView(restingView),
    handlers: {
      onPointerDown: press,
      onPointerMove: move,
      onPointerUp: release,
      onPointerCancel: release,
      onKeyDown: moveByKey,
    },
  };
}
