import type { TileColumnRule } from "./tile-grid";

/** The columns for one tile, for two, and so on; the last number holds for all that are more. */
const rules = (...columns: readonly number[]): readonly TileColumnRule[] =>
  columns.map((count, index) => ({
    range: { min: index + 1, ...(index + 1 < columns.length && { max: index + 1 }) },
    columns: count,
  }));

export const horizontalTilesLayout = rules(1, 2, 2, 2, 3, 3, 4);
export const verticalTilesLayout = {
  usual: rules(1, 1, 2, 2, 2, 2, 3),
  compact: rules(1, 1, 1, 2, 2, 2, 3),
};
