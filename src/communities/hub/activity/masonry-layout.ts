import { clamp } from "@/lib/clamp";

/** A card of the first page. Cards of the lane "end" share the last column. */
export type Ranked = { readonly id: string; readonly rank: number; readonly lane?: "end" };

export type Place = { readonly x: number; readonly y: number };

export type MasonryLayout = {
  readonly placements: ReadonlyMap<string, Place>;
  /** How tall the last card of the end column is stretched, so that it closes level with the rest. */
  readonly fills: ReadonlyMap<string, number>;
  readonly totalHeight: number;
};

export const gapPx = 16;

const widths = [1560, 1100, 640];
/** Few columns don't spread over a wide page. */
const widthCaps = [Number.POSITIVE_INFINITY, 720, 1120];

export function masonryColumnsForWidth(width: number): number {
  const at = widths.findIndex((least) => width >= least);
  return at < 0 ? 1 : 4 - at;
}

export function masonryColumns(width: number, visibleCount: number) {
  const count = clamp(visibleCount, 1, masonryColumnsForWidth(width));
  const contentWidth = Math.min(width, widthCaps[count] ?? Number.POSITIVE_INFINITY);
  return { count, contentWidth, columnWidth: (contentWidth - gapPx * (count - 1)) / count };
}

type Columns = { readonly count: number; readonly width: number };

/** Puts each card into the shortest column. What draws nothing takes no place. */
export function layoutMasonry(
  cards: readonly Ranked[],
  heights: ReadonlyMap<string, number>,
  { count, width }: Columns,
): MasonryLayout {
  const heightOf = ({ id }: Ranked) => heights.get(id) ?? 0;
  const columns = Array.from({ length: count }, () => 0);
  const last = count - 1;
  const hasEndColumn = count > 1 && cards.some((card) => card.lane && heightOf(card) > 0);
  const shared = hasEndColumn ? columns.length - 1 : columns.length;
  const placements = new Map<string, Place>();
  let atEnd: Ranked | undefined;
  for (const card of cards) {
    const height = heightOf(card);
    if (height === 0) continue;
    const isAtEnd = card.lane !== undefined && count > 1;
    const candidates = columns.slice(0, shared);
    const column = isAtEnd ? last : candidates.indexOf(Math.min(...candidates));
    const y = columns[column] ?? 0;
    placements.set(card.id, { x: column * (width + gapPx), y });
    columns[column] = y + height + gapPx;
    if (column === last) atEnd = card;
  }
  const totalHeight = Math.max(0, Math.max(...columns) - gapPx);
  const fills = new Map<string, number>();
  if (hasEndColumn && atEnd) {
    const fill = totalHeight - (placements.get(atEnd.id)?.y ?? 0);
    if (fill > heightOf(atEnd)) fills.set(atEnd.id, fill);
  }
  return { placements, fills, totalHeight };
}
