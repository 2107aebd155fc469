import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import type { MessageRow } from "@/derived/messages/message-row";
import { uuidToString } from "@/schema/ids";
import type { RecordsById } from "@/text/records";
import { isVisualItem, type MediaItem } from "@/widgets/media/media-item";

/** A file, and the message of an album that it came with. */
export type PlacedItem = { readonly item: MediaItem; readonly row: MessageRow };

export type ArrangedFiles = {
  /** Photos and videos: one alone, several as a mosaic. */
  readonly pictures: readonly PlacedItem[];
  /** Everything else, one below the other. */
  readonly rows: readonly PlacedItem[];
  /** The message names files that nobody has told of. */
  readonly isIncomplete: boolean;
};

/** What the messages of an album, or a single one, show beside their words. */
export function arrangeFiles(
  messages: readonly MessageRow[],
  files: RecordsById<MediaFile>,
  cancel: (randomId: string) => void,
): ArrangedFiles {
  let isIncomplete = false;
  const all = messages.flatMap((row): PlacedItem[] => {
    const { pendingAttachments, pendingRandomId, message } = row;
    if (pendingAttachments) {
      const onCancel = pendingRandomId ? () => cancel(pendingRandomId) : undefined;
      return pendingAttachments.map((pending) => ({ item: { pending, onCancel }, row }));
    }
    const known = message.fileIds.flatMap((id) => files.get(uuidToString(id) ?? "") ?? []);
    if (known.length < message.fileIds.length) isIncomplete = true;
    return known.map((file) => ({ item: { file }, row }));
  });
  const isPicture = ({ item }: PlacedItem) =>
    // Without its picture an upload that stands alone is known by its name.
    isVisualItem(item) && (all.length > 1 || !("pending" in item) || !!item.pending.localUrl);
  return {
    pictures: all.filter(isPicture),
    rows: all.filter((placed) => !isPicture(placed)),
    isIncomplete,
  };
}
