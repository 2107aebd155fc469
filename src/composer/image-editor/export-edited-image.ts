import { type Rect, rotatedSize, type Transform } from "@/ui/crop/geometry";
import { canvasToFile, type Picture, renderTransformedImage, sizeOf } from "@/ui/crop/render";

/**
 * The framed part of a picture with what was drawn on it, at the picture's own resolution. The
 * drawing covers the whole picture as it lies after turning.
 */
export async function exportEditedImage(
  picture: Picture,
  { crop, ...transform }: Transform & { crop: Rect },
  drawing: HTMLCanvasElement | null,
  fileName: string,
  fileType: string,
): Promise<File> {
  const canvas = renderTransformedImage(picture, transform, crop);
  if (drawing) {
    const context = canvas.getContext("2d");
    if (!context) throw new Error("No 2d context");
    const source = sizeOf(picture);
    const { width, height } = rotatedSize(source.width, source.height, transform.quarterTurns);
    context.resetTransform();
    context.drawImage(drawing, -Math.round(crop.x), -Math.round(crop.y), width, height);
  }
  return canvasToFile(canvas, fileName, fileType);
}
