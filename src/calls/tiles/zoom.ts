import { clamp } from "@/lib/clamp";

/** How a picture lies in its box: drawn larger, and moved by so many pixels. */
export type Zoom = { readonly scale: number; readonly x: number; readonly y: number };
export type Point = { readonly x: number; readonly y: number };
export type BoxSize = { readonly width: number; readonly height: number };

export const unzoomed: Zoom = { scale: 1, x: 0, y: 0 };
const step = 0.12;
const largest = 3;

/** The picture always covers its box. Without a size nothing is known of that. */
export function keepCovering({ scale, x, y }: Zoom, size: BoxSize | undefined): Zoom {
  if (!size) return { scale, x, y };
  return {
    scale,
    x: clamp(x, size.width - size.width * scale, 0),
    y: clamp(y, size.height - size.height * scale, 0),
  };
}

/** One step in or out; what lies under the point stays there. */
export function zoomAt(zoom: Zoom, point: Point, isIn: boolean, size: BoxSize | undefined): Zoom {
  const scale = clamp(zoom.scale + (isIn ? step : -step), 1, largest);
  const move = (at: number, offset: number) => at - ((at - offset) / zoom.scale) * scale;
  return keepCovering({ scale, x: move(point.x, zoom.x), y: move(point.y, zoom.y) }, size);
}
