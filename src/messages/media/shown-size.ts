import type { PictureSize } from "@/widgets/media/MediaPicture";

/** Previews are rounded to whole pixels: so small a difference must not move what is around. */
const isSameShape = (a: PictureSize, b: PictureSize): boolean =>
  Math.abs((a.width * b.height) / (a.height * b.width) - 1) < 0.02;

/** The size that a picture turned out to have holds over what its record says. */
export function shownSize(
  recorded: PictureSize | undefined,
  loaded: PictureSize | null,
): PictureSize | undefined {
  return loaded && !(recorded && isSameShape(recorded, loaded)) ? loaded : recorded;
}
