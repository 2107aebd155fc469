import { type PointerEvent, useEffect, useEffectEvent, useRef } from "react";
import { type BoxSize, keepCovering, type Point, unzoomed, type Zoom, zoomAt } from "./zoom";

type Pan = { readonly pointerId: number; readonly from: Point; readonly offset: Point };

/**
 * Lets a picture be looked at closely: the wheel zooms at the pointer, a drag moves it. Everything
 * is written to the element itself, so nothing is drawn anew.
 */
export function useZoom(hasPicture: boolean) {
  const box = useRef<HTMLDivElement>(null);
  const picture = useRef<HTMLDivElement>(null);
  const zoom = useRef(unzoomed);
  const pan = useRef<Pan | null>(null);
  /** Where the box stands, since the pointer came. */
  const place = useRef<DOMRect | null>(null);

  const size = (): BoxSize | undefined => {
    const { clientWidth: width = 0, clientHeight: height = 0 } = box.current ?? {};
    return width > 0 && height > 0 ? { width, height } : undefined;
  };
  const show = (next: Zoom) => {
    zoom.current = next;
    const { scale, x, y } = next;
    if (!box.current || !picture.current) return;
    picture.current.style.transform =
      scale === 1 ? "" : `translate(${x}px, ${y}px) scale(${scale})`;
    picture.current.style.transitionDuration = pan.current ? "0s" : "";
    box.current.toggleAttribute("data-zoomed", scale > 1);
  };
  const turn = useEffectEvent((event: WheelEvent) => {
    event.preventDefault();
    place.current ??= (event.currentTarget as Element).getBoundingClientRect();
    const { left, top } = place.current;
    const point = { x: event.clientX - left, y: event.clientY - top };
    show(zoomAt(zoom.current, point, event.deltaY <= 0, size()));
  });
  const follow = useEffectEvent(() => {
    place.current = null;
    show(keepCovering(zoom.current, size()));
  });
  useEffect(() => {
    const element = box.current;
    if (!element || !hasPicture) return;
    const listener = (event: WheelEvent) => turn(event);
    // Not through React: only a listener that isn't passive keeps the page from scrolling.
    element.addEventListener("wheel", listener, { passive: false });
    // In a smaller tile the old place could leave a part of it empty.
    const observer = new ResizeObserver(() => follow());
    observer.observe(element);
    return () => {
      element.removeEventListener("wheel", listener);
      observer.disconnect();
    };
  }, [hasPicture]);

  const endPan = ({ pointerId, currentTarget }: PointerEvent<HTMLElement>) => {
    if (pan.current?.pointerId !== pointerId) return;
    pan.current = null;
    if (currentTarget.hasPointerCapture(pointerId)) currentTarget.releasePointerCapture(pointerId);
    show(zoom.current);
  };
  return {
    picture,
    reset: () => show(unzoomed),
    /** For the element that hears the pointer. */
    boxProps: {
      ref: box,
      onPointerEnter: ({ currentTarget }: PointerEvent<HTMLElement>) => {
        place.current = currentTarget.getBoundingClientRect();
      },
      onPointerDown: (event: PointerEvent<HTMLElement>) => {
        if (!hasPicture || zoom.current.scale <= 1 || event.button !== 0) return;
        event.currentTarget.setPointerCapture(event.pointerId);
        const { x, y } = zoom.current;
        const from = { x: event.clientX, y: event.clientY };
        pan.current = { pointerId: event.pointerId, from, offset: { x, y } };
      },
      onPointerMove: ({ pointerId, clientX, clientY }: PointerEvent) => {
        if (pan.current?.pointerId !== pointerId) return;
        const { from, offset } = pan.current;
        const x = offset.x + clientX - from.x;
        const y = offset.y + clientY - from.y;
        show(keepCovering({ scale: zoom.current.scale, x, y }, size()));
      },
      onPointerUp: endPan,
      onPointerCancel: endPan,
      onPointerLeave: endPan,
    },
  };
}
