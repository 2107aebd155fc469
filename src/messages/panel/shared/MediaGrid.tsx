/*
 * Draws shared photos and videos as a virtual grid under month headings, and opens the viewer at
 * the one that is pressed. The width gives the columns and the cell size, and `mediaRows` then
 * arranges the items into rows. The same pass builds `viewerFiles`, and the index in each cell is
 * a place in that list, so rows and files have to come from one result.
 */
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import { memo, useMemo } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { openMediaViewer } from "@/shell/requests/media";
import { useTaken } from "@/shell/requests/request";
import { ItemPicture } from "@/widgets/media/ItemPicture";
import { PlayMark } from "@/widgets/media/PlayMark";
import { VirtualRows } from "@/widgets/VirtualRows";
import { rightPanelWidthSteppedStore } from "../width";
import { contentIcons } from "./content-icons";
import { gridOf, type MediaCell, mediaRows, SHARED_GRID_METRICS } from "./media-grid";
import type { SharedItem } from "./shared-items";
import { VideoFrame } from "./VideoFrame";

type Props = {
  items: readonly SharedItem[];
  scroller: HTMLElement;
  width?: number;
  onEnd: () => void;
  nextPage: unknown;
};

/** Photos and videos by month, from edge to edge. */
export function MediaGrid({ items, scroller, width, ...paging }: Props) {
  const { files } = ulmera().stores;
  const panelWidth = useValue(rightPanelWidthSteppedStore);
  // A given `width` wins over that of the panel. At 400 pixels there are 3 columns, with cells of
  // (400 - 3 + 1) / 3, rounded down to 132.
  const { columns, cell } = gridOf(width ?? panelWidth);
  const { rows, viewerFiles } = useDerived(
    () => mediaRows(items, files, columns),
    [items, files, columns],
  );
  const openViewer = useTaken(openMediaViewer);
  // A missing `openViewer` is passed on as it is, which disables the cells. Otherwise the function
  // stays the same until the files change, so that the memoized cells needn't be drawn again.
  const open = useMemo(
    () =>
      openViewer && ((index: number) => openViewer({ files: viewerFiles, initialIndex: index })),
    [openViewer, viewerFiles],
  );
  return (
    <VirtualRows
      // Other columns make other rows.
      key={columns}
      scroller={scroller}
      count={rows.length}
      heightOf={(index) => {
        const row = rows[index];
        // The extra pixel is the gap below a row, its `pb-px`: cells of 132 make a row of 133.
        // Without it the estimated places would drift from the drawn ones row by row.
        return row && "label" in row ? SHARED_GRID_METRICS.headerHeight : cell + 1;
      }}
      keyOf={(index) => {
        const row = rows[index];
        // A row of cells goes by its first message, and the word before a label keeps headings
        // apart from those ids.
        return row && "cells" in row ? `${row.cells[0]?.msgId}` : `month ${row?.label}`;
      }}
      overscan={SHARED_GRID_METRICS.overscan}
      {...paging}
    >
      {(index) => {
        const row = rows[index];
        if (!row) return null;
        if ("label" in row) {
          return (
            <h4 className="px-5 pt-3 pb-2 font-semibold text-[0.8125rem] leading-4 first-letter:uppercase">
              {row.label}
            </h4>
          );
        }
        return (
          <div
            className="grid gap-px pb-px"
            style={{ gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}
          >
            {row.cells.map((one) => (
              <SharedMediaCell key={String(one.msgId)} {...one} onOpen={open} />
            ))}
          </div>
        );
      }}
    </VirtualRows>
  );
}

const MediaIcon = contentIcons.media;

type CellProps = MediaCell & { onOpen: ((index: number) => void) | null };

/**
 * The cell takes `index` and `onOpen` apart instead of a ready-made handler, since a new closure
 * for each cell would defeat `memo`.
 */
const SharedMediaCell = memo(function SharedMediaCell({ file, index, onOpen }: CellProps) {
  const translate = useTranslate();
  // Wrapped once per file, so that `ItemPicture` gets the same object while the file is the same.
  const item = useMemo(() => ({ file }), [file]);
  return (
    <button
      type="button"
      disabled={!onOpen}
      aria-label={translate("ulmera.middle.media.open", { name: nameOf(file, translate) })}
      onClick={() => onOpen?.(index)}
      className="relative grid aspect-square place-items-center overflow-hidden outline-hidden after:absolute after:inset-0 hover:after:bg-overlay/10 focus-visible:after:inset-ring-4 focus-visible:after:inset-ring-ring"
    >
      <ItemPicture item={item} missing={<MediaIcon className="size-6" />} />
      {file.video && <VideoFrame fileId={uuidToString(file.id)} />}
      {file.video && <PlayMark className="size-8" />}
    </button>
  );
});

/**
 * An empty file name counts as none, hence `||`: the label then names the kind.
 */
const nameOf = (file: MediaFile, translate: ReturnType<typeof useTranslate>): string =>
  file.fileName || translate(`ulmera.left.helpers.${file.video ? "video" : "photo"}`);
