import { attachmentObjectUrl } from "./attachment";

export type PictureSize = { readonly width: number; readonly height: number };

const sizes = new WeakMap<File, Promise<PictureSize | null>>();

/**
 * How large a picture is, turned as people see it; null when the browser can't show it. Its pixels aren't
 * unpacked for that. Whoever sends it gets what was found out when it was chosen.
 */
export function pictureSizeOf(file: File): Promise<PictureSize | null> {
  let size = sizes.get(file);
  if (!size) {
    size = readSize(attachmentObjectUrl(file));
    sizes.set(file, size);
  }
  return size;
}

function readSize(url: string): Promise<PictureSize | null> {
  const image = new Image();
  return new Promise((resolve) => {
    image.onload = () => resolve({ width: image.naturalWidth, height: image.naturalHeight });
    image.onerror = () => resolve(null);
    image.src = url;
  });
}
