/*
 * Checks the arithmetic of zooming and swiping on plain values, without a browser.
 */
import { expect, test } from "vitest";
import { type PictureView, swipeStep, wholePicture, zoomByWheel, zoomTo } from "./zoom";

const moved = (zoom: number): PictureView => ({ zoom, pan: { x: 30, y: 5 } });

test("zooming keeps between one and five, and a whole picture stands in the middle", () => {
  expect(zoomTo(moved(2), 2.5)).toEqual(moved(2.5));
  expect(zoomTo(moved(4.8), 5.3)).toEqual(moved(5));
  expect(zoomTo(moved(1.5), 1)).toEqual(wholePicture);
  // A wheel turn of 100 multiplies the zoom by 1 - 0.0015 * 100, so 2 becomes 1.7 and the pan
  // stays.
  expect(zoomByWheel(moved(2), 100)).toEqual(moved(1.7));
  expect(zoomByWheel(wholePicture, 100)).toEqual(wholePicture);
});

// The step runs against the finger: a push to the left gives 1. The last push fails because 120
// sideways isn't more than twice 300.
test.each([
  ["a slow push over half the window", { x: -200, y: 10 }, 900, 1],
  ["a flick to the right", { x: 60, y: -5 }, 80, -1],
  ["a little push", { x: -60, y: 0 }, 400, 0],
  ["a push down", { x: 120, y: 300 }, 100, 0],
])("%s turns to another picture or not", (_, moved, ms, step) => {
  expect(swipeStep(moved, ms, 390)).toBe(step);
});
