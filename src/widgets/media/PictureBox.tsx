/*
 * Lays out one photo or video of a message: the still picture at the bottom, then what the caller
 * puts on it, then either the upload ring or the button that opens the viewer. Pressing that
 * button sends the whole list of files with the place of this one through the `openMediaViewer`
 * request. The box never touches the viewer's store itself.
 */
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import type { CSSProperties, ReactNode } from "react";
import { useTranslate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { openMediaViewer } from "@/shell/requests/media";
import { useTaken } from "@/shell/requests/request";
import { cn } from "@/ui/cn";
import { ItemPicture } from "./ItemPicture";
import type { PictureSize } from "./MediaPicture";
import { fileOfItem, isUpload, isVideoItem, type MediaItem } from "./media-item";
import { UploadProgressRing } from "./UploadProgressRing";

type Props = {
  item: MediaItem;
  /** What the viewer shows, this one among them. */
  viewerFiles: readonly MediaFile[];
  onSize?: (size: PictureSize) => void;
  style?: CSSProperties;
  className?: string;
  /** What lies on the picture. */
  children?: ReactNode;
};

/** A photo or a video in its place: pressed, it opens in the viewer; on its way, it can be stopped. */
export function PictureBox({ item, viewerFiles, onSize, style, className, children }: Props) {
  // Undefined for an upload, so the ring and the open button never lie on the same box, and
  // `data-media` is empty until there is a file.
  const file = fileOfItem(item);
  return (
    <div
      data-media={uuidToString(file?.id) ?? ""}
      style={style}
      className={cn("relative grid place-items-center overflow-hidden", className)}
    >
      <ItemPicture item={item} onSize={onSize} />
      {children}
      {isUpload(item) && (
        <span className="absolute inset-0 grid place-items-center bg-overlay/25">
          <UploadProgressRing progress={item.pending.progress} onCancel={item.onCancel} />
        </span>
      )}
      {file && <OpenButton file={file} viewerFiles={viewerFiles} isVideo={isVideoItem(item)} />}
    </div>
  );
}

type ButtonProps = { file: MediaFile; viewerFiles: readonly MediaFile[]; isVideo: boolean };

/**
 * An empty button stretched over the box. It is rendered last, so it lies above the picture and
 * the `children` and takes the press for them.
 */
function OpenButton({ file, viewerFiles, isVideo }: ButtonProps) {
  const translate = useTranslate();
  const open = useTaken(openMediaViewer);
  // With nobody to take the request there is no button, and the picture is just looked at.
  if (!open) return null;
  const name = translate(`ulmera.left.helpers.${isVideo ? "video" : "photo"}`);
  return (
    <button
      type="button"
      aria-label={translate("ulmera.middle.media.open", { name: file.fileName || name })}
      onClick={(event) => {
        // Keeps the press from also reaching handlers of what surrounds the picture.
        event.stopPropagation();
        // Ids are compared as strings, because two equal ids may be different objects. A file that
        // isn't in the list gives -1, which becomes 0 below and opens the first one.
        const index = viewerFiles.findIndex(({ id }) => uuidToString(id) === uuidToString(file.id));
        open({ files: viewerFiles, initialIndex: Math.max(0, index) });
      }}
      className="absolute inset-0 outline-hidden focus-visible:inset-ring-4 focus-visible:inset-ring-ring"
    />
  );
}
