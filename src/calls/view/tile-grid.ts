/*
 * Fits equal tiles into a rectangle by arithmetic alone. arrangeTiles takes a column count from
 * each of two rule lists, has solveTileGrid size both candidates and keeps the one with the larger
 * tiles; placeTile then turns that layout and an index into coordinates. No state is kept between
 * calls, so placeTile must be given the same count that the layout was made for.
 */
import type { Size } from "@/ui/use-size";

/** How many columns so many tiles have; a rule without `max` holds for all that are more. */
export type TileColumnRule = {
  readonly range: { readonly min: number; readonly max?: number };
  readonly columns: number;
};

/** Lengths in CSS pixels. */
export type TileGridLayout = {
  /**
   * The calc values hold at full column width, before shrinking; the actual ones have
   * sizeCoefficient applied.
   */
  readonly calcTileWidth: number;
  readonly calcTileHeight: number;
  readonly rowsCanPlaced: number;
  readonly sizeCoefficient: number;
  readonly calcTotalHeightRequired: number;
  readonly calcTotalWidthRequired: number;
  readonly actualTileWidth: number;
  readonly actualTileHeight: number;
  readonly actualTotalHeight: number;
  readonly actualTotalWidth: number;
  /**
   * Half of the height that the rows leave over, which centres the grid; gridDxGlobal does the
   * same for the width.
   */
  readonly gridDyGlobal: number;
  readonly gridDxGlobal: number;
  readonly rowsCount: number;
  readonly columnsCount: number;
};

export type TilePlace = {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
};

/** Tiles as wide as the columns allow, and smaller where not all rows would fit. */
export function solveTileGrid(
  { width, height }: Size,
  rows: number,
  columns: number,
  aspectRatio: number,
): TileGridLayout {
  const calcTileWidth = width / columns;
  const calcTileHeight = calcTileWidth / aspectRatio;
  const rowsCanPlaced = Math.trunc(height / calcTileHeight);
  const calcTotalHeightRequired = rows * calcTileHeight;
  // Two tiles in one column of 1280 by 720 would need 1440 px of height, so the coefficient is 0.5
  // and each becomes 640 by 360. Width and height shrink by the same factor, which keeps the
  // aspect ratio.
  const sizeCoefficient = rowsCanPlaced < rows ? height / calcTotalHeightRequired : 1;
  const actualTileWidth = calcTileWidth * sizeCoefficient;
  const actualTileHeight = calcTileHeight * sizeCoefficient;
  const actualTotalHeight = rows * actualTileHeight;
  const actualTotalWidth = columns * actualTileWidth;
  return {
    calcTileWidth,
    calcTileHeight,
    rowsCanPlaced,
    sizeCoefficient,
    calcTotalHeightRequired,
    calcTotalWidthRequired: columns * calcTileWidth,
    actualTileWidth,
    actualTileHeight,
    actualTotalHeight,
    actualTotalWidth,
    gridDyGlobal: (height - actualTotalHeight) / 2,
    gridDxGlobal: (width - actualTotalWidth) / 2,
    rowsCount: rows,
    columnsCount: columns,
  };
}

/** By the first rule that holds; undefined when none does. */
export const columnsForCount = (
  count: number,
  rules: readonly TileColumnRule[] | undefined,
): number | undefined =>
  rules?.find(({ range: { min, max = Number.POSITIVE_INFINITY } }) => count >= min && count <= max)
    ?.columns;

type ArrangeOptions = {
  readonly aspectRatio: number;
  readonly horizontal: readonly TileColumnRule[] | undefined;
  readonly vertical: readonly TileColumnRule[] | undefined;
};

/** The arrangement with the larger tiles; null where there is nothing to arrange, or no room. */
export function arrangeTiles(
  count: number,
  size: Size,
  { aspectRatio, horizontal, vertical }: ArrangeOptions,
): TileGridLayout | null {
  if (count === 0 || size.width <= 0 || size.height <= 0) return null;
  const solve = (rules: readonly TileColumnRule[] | undefined) => {
    const columns = columnsForCount(count, rules);
    // Rounding up gives a started row its full height; no matching rule gives null, and the other
    // arrangement is used.
    return columns ? solveTileGrid(size, Math.ceil(count / columns), columns, aspectRatio) : null;
  };
  const wide = solve(horizontal) ?? solveTileGrid(size, 1, 4, aspectRatio);
  const tall = solve(vertical);
  const area = (layout: TileGridLayout) => layout.actualTileWidth * layout.actualTileHeight;
  // A tie goes to the wide one: five tiles on 1280 by 720 are 426.67 px wide in three columns and,
  // after shrinking, in two as well.
  return tall && area(tall) > area(wide) ? tall : wide;
}

/** A short last row stands in the middle. */
export function placeTile(index: number, count: number, layout: TileGridLayout): TilePlace {
  const { columnsCount, rowsCount, actualTileWidth: width, actualTileHeight: height } = layout;
  const row = Math.floor(index / columnsCount);
  const inRow = row + 1 === rowsCount ? count - columnsCount * row : columnsCount;
  // Three tiles of 640 px in two columns leave one in the last row, which moves right by (2 - 1) *
  // 640 / 2 = 320 px.
  const offset = ((columnsCount - inRow) * width) / 2;
  return {
    x: width * (index % columnsCount) + offset + layout.gridDxGlobal,
    y: height * row + layout.gridDyGlobal,
    width,
    height,
  };
}
