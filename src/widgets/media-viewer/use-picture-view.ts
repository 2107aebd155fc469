import { type PointerEvent, useCallback, useEffect, useRef, useState } from "react";
import { MIN_ZOOM, type PictureView, wholePicture, zoomByWheel, zoomTo } from "./zoom";

/** Where a drag began: the pointer, and how far the picture was moved then. */
type Drag = { readonly pointer: PictureView["pan"]; readonly pan: PictureView["pan"] };

/** How the picture lies, and what the buttons, the wheel over `area` and a drag make of it. */
export function usePictureView(area: HTMLElement | null) {
  const [view, setView] = useState(wholePicture);
  const drag = useRef<Drag | null>(null);
  const reset = useCallback(() => setView(wholePicture), []);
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

  const endDrag = () => {
    drag.current = null;
  };
  const dragProps = {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      if (view.zoom <= MIN_ZOOM) return;
      event.stopPropagation();
      event.currentTarget.setPointerCapture(event.pointerId);
      drag.current = { pointer: { x: event.clientX, y: event.clientY }, pan: view.pan };
    },
    onPointerMove({ clientX, clientY }: PointerEvent) {
      if (!drag.current) return;
      const { pointer, pan } = drag.current;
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
