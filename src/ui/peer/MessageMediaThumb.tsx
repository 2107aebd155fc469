/*
 * Draws a small square picture of a media file, with the file's inline thumbnail standing in
 * around the loading of the real one.
 */
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import { uuidToString } from "@/schema/ids";
import { inlineThumbnailUrl } from "@/text/quote-preview";
import { cn } from "@/ui/cn";
import { usePicture } from "@/ui/use-picture";
import { useMediaUrl } from "./peer-world";

type Props = { file: MediaFile | null | undefined; className?: string };

/** A message's picture in miniature: beside a quote, in the pinned bar. */
export function MessageMediaThumb({ file, className }: Props) {
  // Without the fallback, a missing thumbnail never makes this tiny square load the original.
  const url = useMediaUrl(uuidToString(file?.id), { kind: "thumb_m", originalFallback: false });
  const placeholder = inlineThumbnailUrl(file);
  const { image, standIn } = usePicture(url);
  // Must come after the hooks. While the address is still loading, a placeholder alone is enough
  // to show something.
  if (!url && !placeholder) return null;
  return (
    <span
      data-slot="message-media-thumb"
      className={cn("relative block size-8 shrink-0 overflow-hidden rounded-md", className)}
    >
      {placeholder && <img src={placeholder} alt="" {...standIn} />}
      {url && <img src={url} alt="" {...image} />}
    </span>
  );
}
