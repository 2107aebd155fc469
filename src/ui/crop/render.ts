import { type Rect, rotatedSize, type Transform, tiltCoverScale } from "./geometry";

export type Picture = HTMLImageElement | HTMLCanvasElement | ImageBitmap;

export const sizeOf = (picture: Picture) =>
  picture instanceof HTMLImageElement
    ? { width: picture.naturalWidth, height: picture.naturalHeight }
    : { width: picture.width, height: picture.height };

/**
 * Draws a picture mirrored, then turned, then tilted and enlarged to leave no empty corner. With a
 * region only that part: large photos then fit into browsers that limit a canvas.
 */
export function renderTransformedImage(
  picture: Picture,
  { quarterTurns, tilt, flipH }: Transform,
  region?: Rect,
): HTMLCanvasElement {
  const source = sizeOf(picture);
  const { width, height } = rotatedSize(source.width, source.height, quarterTurns);
  const { x, y, ...size } = region ?? { x: 0, y: 0, width, height };
  const canvas = document.createElement("canvas");
  canvas.width = Math.max(1, Math.round(size.width));
  canvas.height = Math.max(1, Math.round(size.height));
  const context = canvas.getContext("2d");
  if (!context) throw new Error("No 2d context");
  const cover = tiltCoverScale(width, height, tilt);
  context.translate(width / 2 - Math.round(x), height / 2 - Math.round(y));
  context.rotate((tilt * Math.PI) / 180);
  context.rotate((quarterTurns * Math.PI) / 2);
  context.scale(flipH ? -cover : cover, cover);
  context.drawImage(picture, -source.width / 2, -source.height / 2);
  return canvas;
}

/** The framed part of a picture as a new file, at the picture's own resolution. */
export function exportCroppedImage(
  picture: Picture,
  { crop, ...transform }: Transform & { crop: Rect },
  fileName: string,
  fileType: string,
): Promise<File> {
  return canvasToFile(renderTransformedImage(picture, transform, crop), fileName, fileType);
}

/** PNG stays PNG, everything else becomes JPEG, and the name ends accordingly. */
export async function canvasToFile(
  canvas: HTMLCanvasElement,
  fileName: string,
  fileType: string,
): Promise<File> {
  const [type, ending] = fileType === "image/png" ? [fileType, ".png"] : ["image/jpeg", ".jpg"];
  if (type === "image/jpeg") whitenTransparency(canvas);
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, 0.92));
  if (!blob) throw new Error("Canvas is empty");
  const name = fileName.toLowerCase().endsWith(ending)
    ? fileName
    : fileName.replace(/\.[^./\\]+$/, "") + ending;
  return new File([blob], name, { type });
}

/** JPEG knows no transparency: a logo would stand on black. */
function whitenTransparency(canvas: HTMLCanvasElement) {
  const context = canvas.getContext("2d");
  if (!context) throw new Error("No 2d context");
  context.resetTransform();
  context.globalCompositeOperation = "destination-over";
  context.fillStyle = "white";
  context.fillRect(0, 0, canvas.width, canvas.height);
}
