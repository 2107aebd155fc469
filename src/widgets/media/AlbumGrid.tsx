import { type CSSProperties, useMemo } from "react";
import { type AlbumLayout, layoutAlbumMosaic } from "./album-layout";
import { albumItemRatio, fileOfItem, isUpload, isVideoItem, type MediaItem } from "./media-item";
import { PictureBox } from "./PictureBox";
import { PlayMark } from "./PlayMark";

/** Photos and videos that were sent together, as one picture. */
export function AlbumGrid({ items }: { items: readonly MediaItem[] }) {
  const layout = useMemo(() => layoutAlbumMosaic(items.map(albumItemRatio)), [items]);
  const viewerFiles = useMemo(() => items.flatMap((item) => fileOfItem(item) ?? []), [items]);
  return (
    <div
      data-slot="album"
      style={{ width: layout.width, aspectRatio: `${layout.width} / ${layout.height}` }}
      className="relative max-w-full"
    >
      {items.map((item, index) => (
        <PictureBox
          // biome-ignore lint/suspicious/noArrayIndexKey: an upload becomes the file in its place
          key={index}
          item={item}
          viewerFiles={viewerFiles}
          style={placeOf(layout, index)}
          className="absolute"
        >
          {isVideoItem(item) && !isUpload(item) && <PlayMark className="size-8" />}
        </PictureBox>
      ))}
    </div>
  );
}

/** In parts of the album, so that a narrow bubble makes all of it smaller. */
function placeOf({ cells, width, height }: AlbumLayout, index: number): CSSProperties {
  const cell = cells[index];
  if (!cell) return {};
  return {
    left: `${(cell.x / width) * 100}%`,
    top: `${(cell.y / height) * 100}%`,
    width: `${(cell.width / width) * 100}%`,
    height: `${(cell.height / height) * 100}%`,
  };
}
