/*
 * Splits the files of a message or album into pictures and rows and hands them to the fitting
 * view. `arrangeFiles` does the sorting from the rows and the file store; a single picture becomes
 * a photo, video or round video, several become a grid. Below them come uploads, played audio and
 * documents, then a notice if something is incomplete.
 */
import "./media.css";
import { FileX2 } from "lucide-react";
import { useMemo } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useValue } from "@/lib/store/hooks";
import { type MessageContentProps, messageContent } from "@/shell/slots/message-bubble";
import { Slot } from "@/shell/slots/slot";
import { IconTile } from "@/ui/controls/IconTile";
import { AlbumGrid } from "@/widgets/media/AlbumGrid";
import { fileOfItem, isUpload, isVideoItem } from "@/widgets/media/media-item";
import { arrangeFiles, type PlacedItem } from "./arrange-files";
import { DocumentRow } from "./DocumentRow";
import { PendingUploadView } from "./PendingUploadView";
import { PhotoBubble } from "./PhotoBubble";
import { VideoBubble } from "./VideoBubble";
import { VideoNoteBubble } from "./VideoNoteBubble";

/** The files of a message or an album: pictures first, then what is known by its name. */
export function MessageFiles(props: MessageContentProps) {
  const { row, album, hasText } = props;
  const { stores, timeline } = ulmera();
  // Derived from the file store; the listed dependencies are what the function closes over.
  const arranged = useDerived(() => {
    const cancel = (randomId: string) => void timeline.cancelMedia(randomId);
    return arrangeFiles(album ?? [row], stores.files, cancel);
  }, [row, album, stores, timeline]);
  const { pictures, rows, isIncomplete } = arranged;
  // Rows below a picture count as text for its layout, and so does the notice alone: a photo with
  // one unavailable file gets `hasText` even without a caption.
  const hasRows = rows.length > 0 || isIncomplete;
  return (
    <>
      {pictures.length > 0 && <Pictures pictures={pictures} hasText={hasText || hasRows} />}
      {hasRows && (
        <div
          data-beside-time={hasText || row.reactions.length > 0 ? undefined : ""}
          className="file-rows"
        >
          {rows.map((placed, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: an upload becomes the file in its place
            <OtherFile key={index} placed={placed} content={props} />
          ))}
          {isIncomplete && <FileUnavailableNotice />}
        </div>
      )}
    </>
  );
}

type PicturesProps = { pictures: readonly PlacedItem[]; hasText: boolean };

function Pictures({ pictures, hasText }: PicturesProps) {
  const items = useMemo(() => pictures.map(({ item }) => item), [pictures]);
  const [item] = items;
  if (!item) return null;
  if (items.length > 1) return <AlbumGrid items={items} />;
  const file = fileOfItem(item);
  // Only a round video that stands alone gets its own bubble; among several pictures it is a part
  // of the grid.
  if (file?.video?.isRound) return <VideoNoteBubble file={file} />;
  const Bubble = isVideoItem(item) ? VideoBubble : PhotoBubble;
  // An upload that has no file yet gives the viewer an empty list.
  return <Bubble item={item} viewerFiles={file ? [file] : []} hasText={hasText} />;
}

type OtherProps = { placed: PlacedItem; content: MessageContentProps };

function OtherFile({ placed: { item, row }, content }: OtherProps) {
  // The hook runs before the early returns, since React needs the same hooks in the same order on
  // every render.
  const isPlayed = useValue(messageContent.audio.filling) !== null;
  if (isUpload(item)) return <PendingUploadView {...item} />;
  const { file } = item;
  // Audio is also drawn as a document while nothing fills the audio slot.
  if (!file.audio || !isPlayed) return <DocumentRow file={file} />;
  // `row` comes after the spread on purpose: in an album it must be the row this file belongs to,
  // not the one in `content`.
  return <Slot of={messageContent.audio} {...content} row={row} file={file} />;
}

function FileUnavailableNotice() {
  const translate = useTranslate();
  return (
    <div className="flex min-w-52 items-center gap-3 py-1 pr-10 text-muted-foreground">
      <IconTile icon={<FileX2 />} className="size-9" />
      {translate("ulmera.middle.bubble.fileUnavailable")}
    </div>
  );
}
