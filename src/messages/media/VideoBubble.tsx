/*
 * Draws a single video as a picture box with a silent moving copy and a badge on top. Both the
 * still picture and the video report their size into the same state, from which width and
 * proportions follow.
 */
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import { Play } from "lucide-react";
import { useState } from "react";
import { uuidToString } from "@/schema/ids";
import { formatPlayClock } from "@/text/clocks";
import { mediaBubbleSize } from "@/widgets/media/bubble-size";
import type { PictureSize } from "@/widgets/media/MediaPicture";
import { fileOfItem, type MediaItem, sizeOfItem } from "@/widgets/media/media-item";
import { PictureBox } from "@/widgets/media/PictureBox";
import { LoopingVideo } from "./LoopingVideo";
import { PictureBadge } from "./PictureBadge";
import { shownSize } from "./shown-size";

type Props = { item: MediaItem; viewerFiles: readonly MediaFile[]; hasText: boolean };

const unknownSize: PictureSize = { width: 16, height: 9 };

/** One video, which plays without sound while it is in view. */
export function VideoBubble({ item, viewerFiles, hasText }: Props) {
  const [loaded, setLoaded] = useState<PictureSize | null>(null);
  // The shorter side is then scaled to 1000: 320 × 180 and 1920 × 1080 both become about 1778 ×
  // 1000 and so get the same width.
  const { width, height } = shownSize(sizeOfItem(item), loaded) ?? unknownSize;
  // Only its proportions count: a small video is drawn as large as a large one.
  const scale = 1000 / Math.min(width, height);
  // Without a file, neither the moving video nor the badge is drawn.
  const file = fileOfItem(item);
  // Less than half a second, or an unknown length, rounds to 0 and leaves the badge with its icon
  // alone.
  const seconds = Math.round(file?.video?.durationSeconds ?? 0);
  return (
    <PictureBox
      item={item}
      viewerFiles={viewerFiles}
      onSize={setLoaded}
      style={{
        width: mediaBubbleSize(width * scale, height * scale, { hasText }),
        aspectRatio: `${width} / ${height}`,
      }}
      className="max-w-full"
    >
      {file && <LoopingVideo fileId={uuidToString(file.id)} onSize={setLoaded} />}
      {file && (
        <PictureBadge className="top-1.5 left-1.5 pl-1.5">
          <Play aria-hidden="true" className="size-3 fill-current stroke-1" />
          {seconds > 0 && formatPlayClock(seconds)}
        </PictureBadge>
      )}
    </PictureBox>
  );
}
