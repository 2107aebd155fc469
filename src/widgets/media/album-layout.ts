import { clamp } from "@/lib/clamp";

/** An album is as wide, and about as high. */
export const ALBUM_WIDTH_PX = 420;
export const ALBUM_GAP_PX = 2;
/** Rows that are lower than this count as bad. */
export const ALBUM_MIN_ROW_PX = 100;

/** More pictures than any layout holds stand in several mosaics, one below the other. */
const mostInOne = 13;

export type AlbumCell = {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
};

export type AlbumLayout = {
  /** One for each picture, in their order. */
  readonly cells: readonly AlbumCell[];
  readonly width: number;
  readonly height: number;
};

/** How many pictures the rows hold, from top to bottom: every way that may be chosen. */
function* rowCounts(count: number, isTall: boolean): Generator<readonly number[]> {
  const most = { 1: [3], 2: [3, 3], 3: [3, isTall ? 4 : 3, 3], 4: [3, 3, 3, 4] };
  for (const limits of Object.values(most)) yield* split(count, limits);
}

function* split(count: number, [limit = 0, ...rest]: readonly number[]): Generator<number[]> {
  if (rest.length === 0) {
    if (count <= limit) yield [count];
    return;
  }
  for (let first = 1; first <= Math.min(limit, count - rest.length); first++) {
    for (const others of split(count - first, rest)) yield [first, ...others];
  }
}

/** The height that makes these pictures as wide as the album. */
function rowHeight(ratios: readonly number[]): number {
  const width = ALBUM_WIDTH_PX - (ratios.length - 1) * ALBUM_GAP_PX;
  return width / ratios.reduce((sum, ratio) => sum + ratio, 0);
}

function rowsOf(ratios: readonly number[], counts: readonly number[]): (readonly number[])[] {
  let end = 0;
  return counts.map((count) => {
    end += count;
    return ratios.slice(end - count, end);
  });
}

/** The best layout is the nearest to a square, with high rows that grow longer. */
function costOf(rows: readonly (readonly number[])[]): number {
  const heights = rows.map(rowHeight);
  const gaps = ALBUM_GAP_PX * (rows.length - 1);
  const total = heights.reduce((sum, height) => sum + height, gaps);
  const isLow = Math.min(...heights) < ALBUM_MIN_ROW_PX;
  const shrinks = rows.some((row, index) => row.length > (rows[index + 1]?.length ?? row.length));
  return Math.abs(total - ALBUM_WIDTH_PX) * (isLow ? 1.5 : 1) * (shrinks ? 1.5 : 1);
}

/** Places pictures of these proportions (width by height) in rows without gaps at their ends. */
export function layoutAlbumMosaic(ratios: readonly number[]): AlbumLayout {
  if (ratios.length > mostInOne) return severalMosaics(ratios);
  const mean = (1 + ratios.reduce((sum, ratio) => sum + ratio, 0)) / ratios.length;
  const [least, most] = mean > 1.1 ? [1, 2.75] : [0.6667, 1];
  const clamped = ratios.map((ratio) => clamp(ratio, least, most));

  let best: { rows: (readonly number[])[]; cost: number } = { rows: [], cost: Infinity };
  for (const counts of rowCounts(ratios.length, mean < 0.85)) {
    const rows = rowsOf(clamped, counts);
    const cost = costOf(rows);
    if (cost < best.cost) best = { rows, cost };
  }

  const cells: AlbumCell[] = [];
  let y = 0;
  for (const row of best.rows) {
    const exactHeight = rowHeight(row);
    const height = Math.round(exactHeight);
    let x = 0;
    for (const [index, ratio] of row.entries()) {
      const isLast = index === row.length - 1;
      const width = isLast ? ALBUM_WIDTH_PX - x : Math.round(ratio * exactHeight);
      cells.push({ x, y, width, height });
      x += width + ALBUM_GAP_PX;
    }
    y += height + ALBUM_GAP_PX;
  }
  return { cells, width: ALBUM_WIDTH_PX, height: Math.max(0, y - ALBUM_GAP_PX) };
}

function severalMosaics(ratios: readonly number[]): AlbumLayout {
  const parts = Math.ceil(ratios.length / mostInOne);
  const size = Math.ceil(ratios.length / parts);
  const cells: AlbumCell[] = [];
  let top = 0;
  for (let start = 0; start < ratios.length; start += size) {
    const mosaic = layoutAlbumMosaic(ratios.slice(start, start + size));
    cells.push(...mosaic.cells.map((cell) => ({ ...cell, y: cell.y + top })));
    top += mosaic.height + ALBUM_GAP_PX;
  }
  return { cells, width: ALBUM_WIDTH_PX, height: top - ALBUM_GAP_PX };
}
