import { isSwipeCommitted } from "@/ui/swipe";

export const MIN_ZOOM = 1;
export const MAX_ZOOM = 5;
export const ZOOM_STEP = 0.5;
const WHEEL_FACTOR = 0.0015;

/** How a picture lies in the viewer: enlarged, and moved by so many pixels. */
export type PictureView = {
  readonly zoom: number;
  readonly pan: { readonly x: number; readonly y: number };
};

export const wholePicture: PictureView = { zoom: MIN_ZOOM, pan: { x: 0, y: 0 } };

/** A picture that isn't enlarged stands in the middle. */
export function zoomTo(view: PictureView, zoom: number): PictureView {
  return zoom <= MIN_ZOOM ? wholePicture : { ...view, zoom: Math.min(MAX_ZOOM, zoom) };
}

export const zoomByWheel = (view: PictureView, deltaY: number): PictureView =>
  zoomTo(view, view.zoom * (1 - WHEEL_FACTOR * deltaY));

/** Which picture a finger asks for that went so far over the window: the next, the one before or none. */
export function swipeStep({ x, y }: PictureView["pan"], ms: number, width: number): number {
  const isSideways = Math.abs(x) > 2 * Math.abs(y);
  if (!isSideways || !isSwipeCommitted(Math.abs(x), Math.abs(x) / ms, width)) return 0;
  return -Math.sign(x);
}
