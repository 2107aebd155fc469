/*
 * Sizes the box of a single photo from its proportions, known beforehand or reported by the loaded
 * picture through `setLoaded`.
 */
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import { useState } from "react";
import { mediaBubbleSize } from "@/widgets/media/bubble-size";
import type { PictureSize } from "@/widgets/media/MediaPicture";
import { type MediaItem, sizeOfItem } from "@/widgets/media/media-item";
import { PictureBox } from "@/widgets/media/PictureBox";
import { shownSize } from "./shown-size";

type Props = { item: MediaItem; viewerFiles: readonly MediaFile[]; hasText: boolean };

/** A small picture, until its size is known. */
const unknownSize: PictureSize = { width: 4, height: 3 };

/** One photo. */
export function PhotoBubble({ item, viewerFiles, hasText }: Props) {
  const [loaded, setLoaded] = useState<PictureSize | null>(null);
  // With neither size at hand the box is 4:3; once `onSize` reports one, the state change lays it
  // out again.
  const { width, height } = shownSize(sizeOfItem(item), loaded) ?? unknownSize;
  return (
    <PictureBox
      item={item}
      viewerFiles={viewerFiles}
      onSize={setLoaded}
      style={{
        width: mediaBubbleSize(width, height, { hasText }),
        aspectRatio: `${width} / ${height}`,
      }}
      className="max-w-full"
    />
  );
}
