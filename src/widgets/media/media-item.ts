import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import type { PendingAttachment } from "@/client/queue/pending-message";
import { isVisualFile } from "@/text/media-files";

/** A file that the user sends, and what stops it. */
export type Upload = { readonly pending: PendingAttachment; readonly onCancel?: () => void };

/** A file of a message, there or on its way. */
export type MediaItem = { readonly file: MediaFile } | Upload;

export const isUpload = (item: MediaItem): item is Upload => "pending" in item;

export const fileOfItem = (item: MediaItem): MediaFile | undefined =>
  isUpload(item) ? undefined : item.file;

export const isVisualItem = (item: MediaItem): boolean =>
  isUpload(item)
    ? item.pending.kind === "photo" || item.pending.kind === "video"
    : isVisualFile(item.file);

export const isVideoItem = (item: MediaItem): boolean =>
  isUpload(item) ? item.pending.kind === "video" : item.file.video !== undefined;

type Size = { readonly width: number; readonly height: number };

const hasSize = (size: Partial<Size> | undefined): size is Size =>
  (size?.width ?? 0) > 0 && (size?.height ?? 0) > 0;

/** The size that the item's own record tells, before anything of it has loaded. */
export function sizeOfItem(item: MediaItem): Size | undefined {
  const size = isUpload(item) ? item.pending : item.file.image;
  return hasSize(size) ? size : undefined;
}

/** Width by height, for a place in an album. */
export function albumItemRatio(item: MediaItem): number {
  const size = sizeOfItem(item) ?? fileOfItem(item)?.variants.find(hasSize);
  return size ? size.width / size.height : 1;
}
