import { join } from "node:path";
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import type { Sharp, SharpConstructor } from "sharp";

export type FileKind = "original" | "preview" | "thumb_m";
export type Variant = { kind: string; width: number; height: number; inlineBytes?: Uint8Array };

export const variantMime = "image/webp";

/** The longer sides. Each variant is made from the one before it. */
const sides = { preview: 1280, thumb_m: 320 } as const;

/** Without a size of its own, a video is taken to be this wide. */
const usualFrame = { width: 1280, height: 720 };

/** The first of these that gives a small enough JPEG becomes the inline picture. */
const inlineSides = [32, 24, 16, 8];
const inlineLimit = 1024;

/**
 * Makes the smaller versions of a picture beside it; a video gets a plain dark one in its
 * proportions, else pages would load the whole film as its poster. What can't be decoded has none.
 */
export async function makeVariants(
  folder: string,
  { mime, image, video }: Pick<MediaFile, "mime" | "image" | "video">,
): Promise<Variant[]> {
  const isVideo = video !== undefined || mime.startsWith("video/");
  if (!isVideo && !mime.startsWith("image/")) return [];
  // Loaded with the first picture: the service starts without it.
  const { default: sharp } = await import("sharp");
  sharp.cache(false); // It would keep the files open, and some systems don't move open files.
  const original = join(folder, "original");
  try {
    let source = isVideo
      ? darkFrame(sharp, image)
      : sharp(original, { failOn: "error" }).autoOrient();
    const variants: Variant[] = [];
    for (const [kind, side] of Object.entries(sides)) {
      const path = join(folder, kind);
      const { width, height } = await scaled(source, side).webp().toFile(path);
      variants.push({ kind, width, height });
      source = sharp(path);
    }
    const inlineBytes = await inlinePicture(source);
    return variants.map((variant, index) => (index === 0 ? { ...variant, inlineBytes } : variant));
  } catch {
    return [];
  }
}

const scaled = (source: Sharp, side: number) =>
  source.resize({ width: side, height: side, fit: "inside", withoutEnlargement: true });

function darkFrame(sharp: SharpConstructor, image: MediaFile["image"]): Sharp {
  const { width, height } = image?.width && image.height ? image : usualFrame;
  const scale = sides.preview / Math.max(width, height);
  const sideOf = (side: number) => Math.max(1, Math.round(side * scale));
  return sharp({
    create: {
      width: sideOf(width),
      height: sideOf(height),
      channels: 3,
      background: "#17191c",
    },
  });
}

async function inlinePicture(source: Sharp): Promise<Uint8Array | undefined> {
  for (const side of inlineSides) {
    const bytes = await scaled(source.clone(), side)
      .flatten({ background: "#808080" })
      .jpeg({ quality: 50, mozjpeg: true })
      .toBuffer();
    if (bytes.length <= inlineLimit) return bytes;
  }
  return undefined;
}
