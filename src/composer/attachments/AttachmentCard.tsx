/*
 * Draws one chosen file as a tile of fixed height whose width follows the shape of its picture.
 * The thumbnail arrives through a callback, for a photo first without its ratio and then with it,
 * and the tile is laid out again each time. Until there is one, a placeholder with the name stands
 * in. Presses go straight up to the parent, which holds the list; the card keeps nothing but the
 * thumbnail.
 */
import { File as FileIcon, FileText, Music, Play, X } from "lucide-react";
import { useLayoutEffect, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { clamp } from "@/lib/clamp";
import { formatBytes } from "@/text/file-texts";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { focusRing } from "@/ui/controls/styles";
import { isAudio, isImage, isVideo } from "./attachment";
import { loadThumbnail, type Thumbnail } from "./thumbnail";

/**
 * In pixels, and the same as the h-36 of the tile at the usual root size of 16 px. Change both
 * together, or the widths worked out from it no longer fit the picture.
 */
const height = 144;
/**
 * Bounds for the width, so that a very tall picture keeps room for the two corner buttons and a
 * panorama doesn't fill the strip.
 */
const narrowest = 104;
const widest = 288;

type AttachmentCardProps = {
  file: File;
  isDocument: boolean;
  onOpen: () => void;
  onRemove: () => void;
  /**
   * Left out where the user has no choice between the two ways; the button isn't drawn then.
   */
  onToggleAsDocument?: () => void;
};

/** One file: its picture or its name, and what can be done with it before it is sent. */
export function AttachmentCard(props: AttachmentCardProps) {
  const { file, isDocument, onOpen, onRemove, onToggleAsDocument } = props;
  const translate = useTranslate();
  // Stays null for songs and other files, and goes back to null when a picture turns out to be
  // unreadable. Both cases show the placeholder.
  const [thumbnail, setThumbnail] = useState<Thumbnail | null>(null);
  // Before it is seen: a photo never stands there as a mere file.
  useLayoutEffect(() => loadThumbnail(file, setThumbnail), [file]);
  // Decides whether the tile can be opened and switched between media and file. It goes by the
  // type of the file, not by the thumbnail, so an unreadable photo keeps both.
  const isMedia = isImage(file) || isVideo(file);
  const size = formatBytes(file.size);

  return (
    <li
      className={cn(
        "group relative h-36 shrink-0 overflow-hidden rounded-lg bg-tint-hover",
        // That of a photo is known before anybody has seen it.
        isVideo(file) && "transition-[width] duration-150 motion-reduce:transition-none",
      )}
      style={{ width: cardWidth(thumbnail?.ratio) }}
    >
      {thumbnail ? (
        <img src={thumbnail.url} alt={file.name} className="size-full object-cover" />
      ) : (
        <Placeholder file={file} />
      )}
      {thumbnail && isVideo(file) && (
        <span className="absolute inset-0 m-auto grid size-9 place-items-center rounded-full bg-overlay/55 text-overlay-foreground">
          <Play className="size-3.5 fill-current" />
        </span>
      )}
      {size && (
        <span className="absolute bottom-1.5 left-1.5 rounded-full bg-overlay/55 px-2 py-0.5 text-overlay-foreground text-xs">
          {size}
        </span>
      )}
      {isMedia && (
        <button
          type="button"
          aria-label={file.name}
          className={cn("absolute inset-0 rounded-lg", focusRing, "focus-visible:inset-ring-2")}
          onClick={onOpen}
        />
      )}
      {isMedia && onToggleAsDocument && (
        <IconButton
          icon={<FileIcon />}
          size="xs"
          shape="full"
          variant={isDocument ? "solid" : "overlay"}
          title={translate("ulmera.middle.attachments.sendAsFile")}
          aria-pressed={isDocument}
          className={cn(
            "absolute! top-1.5 left-1.5",
            !isDocument &&
              "pointer-fine:not-group-hover:not-focus-visible:opacity-0 transition-opacity",
          )}
          onClick={onToggleAsDocument}
        />
      )}
      <IconButton
        icon={<X />}
        size="xs"
        shape="full"
        variant="overlay"
        aria-label={translate("ulmera.middle.attachments.remove")}
        className="absolute! top-1.5 right-1.5"
        onClick={onRemove}
      />
    </li>
  );
}

/**
 * Square while the ratio is unknown. A ratio of 1.5 gives 144 × 1.5 = 216; a ratio of 3 would give
 * 432 and is cut to 288; a ratio of 0.5 would give 72 and is raised to 104.
 */
const cardWidth = (ratio: number | undefined): number =>
  ratio === undefined ? height : Math.round(clamp(height * ratio, narrowest, widest));

/**
 * Stands for songs and plain files, but also for a video whose frame isn't captured yet and for a
 * photo that can't be shown.
 */
function Placeholder({ file }: { file: File }) {
  return (
    <span className="grid size-full place-content-center justify-items-center gap-2 px-3 text-muted-foreground">
      {isAudio(file) ? (
        <span className="grid size-9 place-items-center rounded-full bg-primary-soft text-primary-soft-foreground">
          <Music className="size-4" />
        </span>
      ) : (
        <FileText className="size-6" />
      )}
      <span className="max-w-full truncate text-foreground text-xs">{file.name}</span>
    </span>
  );
}
