/*
 * Works out the shared media grid without drawing it: `gridOf` turns a width into columns and cell
 * size, and `mediaRows` spreads the items over that many columns. Both have to use the same column
 * count, or heights and rows disagree.
 */
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import { clamp } from "@/lib/clamp";
import { monthLabel } from "@/text/dates";
import type { RecordsById } from "@/text/records";
import { firstFileOf, type SharedItem } from "./shared-items";

export type MediaCell = {
  readonly file: MediaFile;
  readonly msgId: bigint;
  /** Its place among all files, as the viewer shows them. */
  readonly index: number;
};

export type MediaRow = { readonly label: string } | { readonly cells: readonly MediaCell[] };

export const SHARED_GRID_METRICS = {
  widthOfColumn: 128,
  fewestColumns: 2,
  mostColumns: 6,
  headerHeight: 36,
  listRowHeight: 58,
  smallestCell: 48,
  overscan: 6,
} as const;

export function gridOf(width: number): { readonly columns: number; readonly cell: number } {
  const { widthOfColumn, fewestColumns, mostColumns, smallestCell } = SHARED_GRID_METRICS;
  // A width of 90 fits no column, so 2 are taken, and the cell is raised from 44 to 48.
  const fitting = Math.floor(width / widthOfColumn);
  const columns = clamp(fitting, fewestColumns, mostColumns);
  // One pixel between neighbours.
  return { columns, cell: Math.max(smallestCell, Math.floor((width - columns + 1) / columns)) };
}

/** Pictures and videos in rows, each month under its name. */
export function mediaRows(
  items: readonly SharedItem[],
  files: RecordsById<MediaFile>,
  columns: number,
): { readonly rows: readonly MediaRow[]; readonly viewerFiles: readonly MediaFile[] } {
  const rows: MediaRow[] = [];
  const viewerFiles: MediaFile[] = [];
  let month: string | undefined;
  let cells: MediaCell[] = [];
  for (const { message } of items) {
    const file = firstFileOf(message, files);
    // Skipped before the label is compared, so no month appears without a picture.
    if (!file) continue;
    const label = monthLabel(message.createdAtMs);
    if (label !== month) rows.push({ label });
    // With 3 columns, four files of one month give a heading, a row of 3 and a row of 1.
    if (label !== month || cells.length === columns) {
      cells = [];
      rows.push({ cells });
    }
    month = label;
    // The index is read before the file is added, so it is that file's own place.
    cells.push({ file, msgId: message.msgId, index: viewerFiles.length });
    viewerFiles.push(file);
  }
  return { rows, viewerFiles };
}
