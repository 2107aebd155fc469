/*
 * Draws a document as one button whose label, icon and action are chosen together from its state.
 * A picture or video opens in the viewer if something takes that request; otherwise the press
 * cancels a running download or calls `save`. The download hook supplies the progress, which feeds
 * both the ring on the disc and the line of detail.
 */
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import { ArrowDown, Check, Image, Play, X } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { openMediaViewer } from "@/shell/requests/media";
import { useTaken } from "@/shell/requests/request";
import { ellipsizeFileName, formatBytes } from "@/text/file-texts";
import { fileExtensionLabel } from "@/text/media-files";
import { inlineThumbnailUrl } from "@/text/quote-preview";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { TransferRing } from "@/widgets/media/UploadProgressRing";
import { useFileDownload } from "@/widgets/media/use-file-download";
import { FileRow, fileRowStyles } from "./FileRow";

/** Documents that the viewer can show. */
const isPicture = ({ mime }: MediaFile): boolean => /^(image|video)\//.test(mime);

/** A file to download, or a picture that was sent as one. */
export function DocumentRow({ file }: { file: MediaFile }) {
  const translate = useTranslate();
  const openViewer = useTaken(openMediaViewer);
  // The fallback name for saving is a fixed word, while the one on screen is translated.
  const download = useFileDownload(uuidToString(file.id), file.fileName || "file");
  const { downloading, progress, received, total, savedPath } = download;
  // `openViewer` is null when there is no taker for the request; a picture is then treated like
  // any other file.
  const canOpen = openViewer !== null && isPicture(file);
  const name = file.fileName || translate("ulmera.middle.media.file");
  const thumbnail = inlineThumbnailUrl(file);

  // The order decides: a file that can be opened never offers a download here, and a running
  // download hides an earlier saved path.
  const state = ((): { label: string; icon: ReactNode; press: () => void } => {
    if (canOpen) {
      const press = () => openViewer({ files: [file] });
      const icon = file.mime.startsWith("video/") ? <Play className="fill-current" /> : <Image />;
      const label = translate("ulmera.middle.media.open", { name });
      // A picture of its own says enough.
      return { label, icon: thumbnail ? null : icon, press };
    }
    if (downloading) {
      const label = translate("ulmera.middle.media.cancelDownload", { name });
      return { label, icon: <X />, press: download.cancel };
    }
    const label = savedPath
      ? translate("ulmera.middle.bubble.context.showInFolder")
      : translate("ulmera.middle.media.download", { name });
    // Saved or not, the press calls the same `save`; only label and icon differ.
    return { label, icon: savedPath ? <Check /> : <ArrowDown />, press: download.save };
  })();

  // While the total is still 0 the size from the file stands in for it. Without a download, empty
  // parts are filtered out so that no lone dot is left between them.
  const detail = downloading
    ? translate("ulmera.middle.media.downloadProgress", {
        received: formatBytes(received) || "0",
        total: formatBytes(total || file.size),
      })
    : [formatBytes(file.size), fileExtensionLabel(file)].filter(Boolean).join(" · ");
  return (
    <button
      type="button"
      data-media={uuidToString(file.id)}
      aria-label={state.label}
      onClick={(event) => {
        // Keeps the press from also reaching click handlers of the elements around the button.
        event.stopPropagation();
        state.press();
      }}
      className={cn(fileRowStyles, "rounded-lg", focusRing)}
    >
      <FileRow
        icon={
          <FileDisc thumbnail={thumbnail} progress={progress}>
            {state.icon}
          </FileDisc>
        }
        title={file.fileName ? ellipsizeFileName(file.fileName) : name}
        detail={detail}
      />
    </button>
  );
}

/**
 * `progress` is null when nothing is being transferred; 0 is a transfer that has just begun and
 * already shows the ring.
 */
type DiscProps = { thumbnail: string | null; progress: number | null; children: ReactNode };

/** What a press does, on the file's own small picture if it has one. */
function FileDisc({ thumbnail, progress, children }: DiscProps) {
  // The thumbnail is dimmed only when there is an icon to read on it. The icon's own span is
  // `relative` so that it is painted above the absolutely placed layers.
  return (
    <span
      className={cn(
        "relative grid size-12 shrink-0 place-items-center overflow-hidden",
        thumbnail ? "rounded-lg text-overlay-foreground" : "rounded-full",
        !thumbnail && progress === null && "bg-primary text-primary-foreground",
      )}
    >
      {thumbnail && <img src={thumbnail} alt="" className="absolute size-full object-cover" />}
      {thumbnail && children && <span className="absolute inset-0 bg-overlay/40" />}
      {progress !== null && <TransferRing progress={progress} />}
      <span className="relative [&_svg]:size-5">{children}</span>
    </span>
  );
}
