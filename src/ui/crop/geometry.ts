import { clamp } from "@/lib/clamp";

/**
 * How the image editors place, turn and cut a picture. The working picture is the source after
 * mirroring, quarter turns and tilt; rectangles are in its pixels, pans in pixels of the screen.
 */
export type Point = { x: number; y: number };
export type Size = { width: number; height: number };
export type Rect = Point & Size;

export type Transform = {
  /** Clockwise. */
  quarterTurns: number;
  /** Whole degrees, clockwise. */
  tilt: number;
  flipH: boolean;
};

export const MIN_CROP_PX = 40;
export const TILT_RANGE_DEG = { min: -45, max: 45 };
const zoomRange = { min: 1, max: 8 };

export function rotatedSize(width: number, height: number, quarterTurns: number): Size {
  return quarterTurns % 2 === 0 ? { width, height } : { width: height, height: width };
}

/** How much a tilted picture must grow to leave no corner of its frame empty. */
export function tiltCoverScale(width: number, height: number, tilt: number): number {
  if (tilt === 0 || width <= 0 || height <= 0) return 1;
  const angle = (Math.abs(tilt) * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  return Math.max(cos + (height / width) * sin, (width / height) * sin + cos);
}

/** The largest centred rectangle of a width-to-height ratio; without one the whole picture. */
export function centeredCropRect(width: number, height: number, aspect: number | null): Rect {
  if (aspect === null) return { x: 0, y: 0, width, height };
  const crop =
    width / height > aspect
      ? { width: height * aspect, height }
      : { width, height: width / aspect };
  return { x: (width - crop.width) / 2, y: (height - crop.height) / 2, ...crop };
}

/** The part of the screen where the picture is framed. */
export type Frame = {
  /** The size of the working picture. */
  bounds: Size;
  /** Screen pixels per pixel of the picture at zoom 1. */
  scale: number;
  /** What the picture must always cover. */
  crop: Rect;
};

/** How the picture lies under the frame: enlarged around the middle, then moved. */
export type View = { zoom: number; pan: Point };

export const restingView: View = { zoom: 1, pan: { x: 0, y: 0 } };

/** The nearest pan at which the picture covers the frame. */
export function clampPan({ bounds, scale, crop }: Frame, zoom: number, pan: Point): Point {
  const along = (value: number, start: number, length: number, whole: number) => {
    const edge = (whole - whole * zoom) / 2;
    return clamp(value, start + length - whole * zoom - edge, start - edge);
  };
  return {
    x: along(pan.x, crop.x * scale, crop.width * scale, bounds.width * scale),
    y: along(pan.y, crop.y * scale, crop.height * scale, bounds.height * scale),
  };
}

/**
 * Zooms and moves the picture so that what lay at `from` comes to lie at `to`, as far as the frame
 * stays covered. Points count from the middle of the stage. A drag, a pinch and a wheel are all this.
 */
export function moveView(frame: Frame, start: View, from: Point, to: Point, zoom: number): View {
  const kept = clamp(zoom, zoomRange.min, zoomRange.max);
  const growth = kept / start.zoom;
  const pan = {
    x: to.x - (from.x - start.pan.x) * growth,
    y: to.y - (from.y - start.pan.y) * growth,
  };
  return { zoom: kept, pan: clampPan(frame, kept, pan) };
}

/** The part of the working picture that shows inside the frame. */
export function framedRect({ bounds, scale, crop }: Frame, { zoom, pan }: View): Rect {
  if (scale === 0) return crop;
  const [width, height] = [crop.width / zoom, crop.height / zoom];
  const along = (start: number, whole: number, moved: number) =>
    whole / 2 + (start - whole / 2 - moved / scale) / zoom;
  return {
    x: clamp(along(crop.x, bounds.width, pan.x), 0, bounds.width - width),
    y: clamp(along(crop.y, bounds.height, pan.y), 0, bounds.height - height),
    width,
    height,
  };
}

export type Corner = { left: boolean; top: boolean };

/**
 * The rectangle after one corner was dragged by a distance in the picture's pixels; the opposite
 * corner stays. At the picture's edge the ratio gives way.
 */
export function dragCorner(
  start: Rect,
  corner: Corner,
  distance: Point,
  aspect: number | null,
  bounds: Size,
): Rect {
  const right = start.x + start.width;
  const bottom = start.y + start.height;
  // Never through the opposite corner: a negative side would turn the ratio around.
  let width = Math.max(1, start.width + (corner.left ? -distance.x : distance.x));
  let height = Math.max(1, start.height + (corner.top ? -distance.y : distance.y));
  if (aspect !== null) {
    if (width / height > aspect) width = height * aspect;
    else height = width / aspect;
  }
  if (width < MIN_CROP_PX) {
    width = MIN_CROP_PX;
    if (aspect !== null) height = width / aspect;
  }
  if (height < MIN_CROP_PX) {
    height = MIN_CROP_PX;
    if (aspect !== null) width = height * aspect;
  }
  width = Math.min(width, corner.left ? right : bounds.width - start.x);
  height = Math.min(height, corner.top ? bottom : bounds.height - start.y);
  return {
    x: corner.left ? right - width : start.x,
    y: corner.top ? bottom - height : start.y,
    width,
    height,
  };
}
