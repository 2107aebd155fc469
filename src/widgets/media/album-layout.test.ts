/*
 * Pins a few mosaics to the pixel, then checks on many generated albums that the rows leave no
 * holes.
 */
import { expect, test } from "vitest";
import { ALBUM_GAP_PX, ALBUM_WIDTH_PX, layoutAlbumMosaic } from "./album-layout";

/**
 * The height of the album, then each cell as "x y width height", so that a failing case reads at a
 * glance.
 */
const cells = (ratios: readonly number[]) => {
  const layout = layoutAlbumMosaic(ratios);
  return [
    layout.height,
    ...layout.cells.map(({ x, y, width, height }) => [x, y, width, height].join(" ")),
  ];
};

// Four portraits have a mean of (1 + 3) / 4 = 1, and two rows of 418 / 1.5, rounded to 279, make
// 560 with the gap. In the five squares 139 + 2 + 139 + 2 leaves 138 for the last.
test.each([
  ["one is a square at the narrowest", [0.5], [420, "0 0 420 420"]],
  ["two squares", [1, 1], [209, "0 0 209 209", "211 0 209 209"]],
  ["three squares", [1, 1, 1], [631, "0 0 420 420", "0 422 209 209", "211 422 209 209"]],
  [
    "four portraits, whose mean counts one more than their sum",
    [0.75, 0.75, 0.75, 0.75],
    [560, "0 0 209 279", "211 0 209 279", "0 281 209 279", "211 281 209 279"],
  ],
  [
    "five squares: the last one takes what is left",
    [1, 1, 1, 1, 1],
    [350, "0 0 209 209", "211 0 209 209", "0 211 139 139", "141 211 139 139", "282 211 138 139"],
  ],
])("%s", (_, ratios, expected) => {
  expect(cells(ratios)).toEqual(expected);
});

test("albums of any size and proportions fill their box", () => {
  // A fixed seed gives the same albums on every run, so a failure can be repeated.
  let seed = 1;
  const random = () => {
    seed = (seed * 48271) % 2147483647;
    return seed / 2147483647;
  };
  for (let round = 0; round < 2000; round++) {
    // One to 30 pictures, so those over 13 go through several mosaics. The proportions lie between
    // 0.02 and 40, far outside what the layout clamps to.
    const ratios = Array.from({ length: 1 + (round % 30) }, () => 0.02 * 2000 ** random());
    const { cells, height } = layoutAlbumMosaic(ratios);
    expect(cells).toHaveLength(ratios.length);
    // Cells of a row share their `y`, so each distinct one is a row.
    const tops = [...new Set(cells.map(({ y }) => y))];
    for (const [index, top] of tops.entries()) {
      const row = cells.filter(({ y }) => y === top);
      // After the last row the album's own height stands in for a next row, which checks that
      // height as well.
      const next = tops[index + 1] ?? height + ALBUM_GAP_PX;
      let x = 0;
      for (const cell of row) {
        expect([cell.x, cell.height]).toEqual([x, next - ALBUM_GAP_PX - top]);
        expect(cell.width).toBeGreaterThan(20);
        x += cell.width + ALBUM_GAP_PX;
      }
      // The loop adds a gap after the last cell too, which is taken off again.
      expect(x - ALBUM_GAP_PX).toBe(ALBUM_WIDTH_PX);
    }
  }
});
