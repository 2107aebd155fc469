import type { ReactNode } from "react";
import { useMediaUrl } from "@/client/files/use-media-url";
import { useOwnVideo } from "@/client/files/use-own-video";
import { uuidToString } from "@/schema/ids";
import { inlineThumbnailUrl } from "@/text/quote-preview";
import { MediaPicture, type PictureSize } from "./MediaPicture";
import { fileOfItem, isUpload, isVideoItem, type MediaItem } from "./media-item";

type Props = {
  item: MediaItem;
  /** Stands in the place of a picture that there is none of. */
  missing?: ReactNode;
  onSize?: (size: PictureSize) => void;
};

/**
 * The still picture of a photo or a video, over the whole box. What the user sends is shown from
 * their own copy, before and after the service has it.
 */
export function ItemPicture({ item, missing, onSize }: Props) {
  const file = fileOfItem(item);
  const fileId = uuidToString(file?.id);
  const isVideo = isVideoItem(item);
  // The original of a video is no picture: nobody waits for a whole film to see nothing.
  const previewUrl = useMediaUrl(fileId, { kind: "preview", originalFallback: !isVideo });
  const upload = isUpload(item) ? item.pending : undefined;
  const ownVideo = useOwnVideo(isVideo ? fileId : null);
  const ownUrl = upload?.localUrl ?? ownVideo;

  if (isVideo && ownUrl) {
    return (
      <video
        src={ownUrl}
        muted
        playsInline
        preload="metadata"
        onLoadedMetadata={({ currentTarget: { videoWidth: width, videoHeight: height } }) => {
          if (width > 0 && height > 0) onSize?.({ width, height });
        }}
        className="pointer-events-none absolute inset-0 size-full bg-tint-hover object-cover"
      />
    );
  }
  return (
    <MediaPicture
      url={upload ? (upload.localUrl ?? null) : previewUrl}
      placeholder={inlineThumbnailUrl(file)}
      missing={missing}
      isOwn={upload !== undefined}
      onSize={onSize}
    />
  );
}
