import { clamp } from "@/lib/clamp";

/** Height over width of everything that shows one person. */
export const FLOATING_ASPECT = 9 / 16;
export const FLOATING_WIDTH = 320;

const [minWidth, maxWidth] = [240, 800];
const margin = 24;

/** From the top left corner of the page, in pixels; the height follows from the width. */
export type FloatingPlace = { readonly x: number; readonly y: number; readonly width: number };
/** `top`: what lies above everything there, such as the title bar of a window without a frame. */
export type PageSize = { readonly width: number; readonly height: number; readonly top: number };

/** What the window is pulled by: "right" is an edge, "top-right" a corner. */
export type Handle =
  "top" | "bottom" | "left" | "right" | "top-left" | "top-right" | "bottom-left" | "bottom-right";

export const floatingDefaultPosition = (width: number, page: PageSize) => ({
  x: Math.max(margin, page.width - width - margin),
  y: Math.max(page.top + margin, page.height - width * FLOATING_ASPECT - margin),
});

/** The nearest place where all of the window is in reach; a page that is narrower makes it smaller. */
export function keepInPage({ x, y, ...place }: FloatingPlace, page: PageSize): FloatingPlace {
  const width = clamp(place.width, minWidth, page.width);
  return {
    x: clamp(x, 0, page.width - width),
    y: clamp(y, page.top, page.height - width * FLOATING_ASPECT),
    width,
  };
}

/** The window after one of its handles was pulled by so much; the opposite edges stay. */
export function resizeFloating(
  start: FloatingPlace,
  handle: Handle,
  dx: number,
  dy: number,
  page: PageSize,
): FloatingPlace {
  const wanted = {
    top: start.width - dy / FLOATING_ASPECT,
    bottom: start.width + dy / FLOATING_ASPECT,
    left: start.width - dx,
    right: start.width + dx,
  };
  // A corner goes with the pointer's way to the side alone.
  const side = handle.endsWith("left") ? "left" : handle.endsWith("right") ? "right" : handle;
  const width = clamp(wanted[side as keyof typeof wanted], minWidth, maxWidth);
  const grown = width - start.width;
  const x = side === "left" ? start.x - grown : start.x;
  const y = handle.startsWith("top") ? start.y - grown * FLOATING_ASPECT : start.y;
  return keepInPage({ x, y, width }, page);
}
