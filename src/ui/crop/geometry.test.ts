/*
 * Checks the arithmetic of cropping without a browser, on a photo of 4000 by 3000. Some tests
 * compare with rectangles worked out by hand; others try many views or angles and check rules that
 * must hold for each. Sizes and crops are in picture pixels, while pans and pointer places are in
 * pixels of the stage.
 */
import { expect, test } from "vitest";
import {
  centeredCropRect,
  clampPan,
  dragCorner,
  type Frame,
  framedRect,
  moveView,
  type Rect,
  restingView,
  rotatedSize,
  tiltCoverScale,
  type View,
} from "./geometry";

const photo = { width: 4000, height: 3000 };
const square = centeredCropRect(photo.width, photo.height, 1);

test("a square stays centred through a turn, and zoom frames a smaller part of the picture", () => {
  // The side is the photo's height, and half of the 1000 left over goes to each side.
  expect(square).toEqual({ x: 500, y: 0, width: 3000, height: 3000 });
  // Three quarter turns swap the sides to 3000 by 4000, so the spare room is now above and below.
  const turned = rotatedSize(photo.width, photo.height, 3);
  expect(centeredCropRect(turned.width, turned.height, 1)).toEqual({
    x: 0,
    y: 500,
    width: 3000,
    height: 3000,
  });
  const frame: Frame = { bounds: photo, scale: 0.2, crop: square };
  const twice = { zoom: 2, pan: { x: 0, y: 0 } };
  // Zoom 2 halves the side to 1500 around the same centre, 2000 and 1500: x is 2000 − 750, y is
  // 1500 − 750.
  expect(framedRect(frame, twice)).toEqual({ x: 1250, y: 750, width: 1500, height: 1500 });
});

test("however it is dragged and zoomed, the picture covers the frame and the aim stays put", () => {
  // A fixed seed gives the same walk in every run, so a failure can be repeated.
  let seed = 7;
  const random = (from: number, to: number) => {
    seed = (seed * 16807) % 2147483647;
    return from + (seed / 2147483647) * (to - from);
  };
  // Deliberately off the photo's centre, so the room to move differs from side to side.
  const crop = { x: 300, y: 200, width: 900, height: 2100 };
  const frame: Frame = { bounds: photo, scale: 0.2, crop };
  let view: View = restingView;
  for (let step = 0; step < 200; step++) {
    const from = { x: random(-400, 400), y: random(-300, 300) };
    const to = { x: random(-400, 400), y: random(-300, 300) };
    // Each step goes on from the last view, and factors from 0.5 to 2 keep pushing the zoom
    // against its limits of 1 and 8.
    const next = moveView(frame, view, from, to, view.zoom * random(0.5, 2));
    expect(next.zoom).toBeGreaterThanOrEqual(1);
    expect(next.zoom).toBeLessThanOrEqual(8);
    // Limiting the pan once more must change nothing, or the view had been left outside its range.
    expect(clampPan(frame, next.zoom, next.pan)).toEqual(next.pan);
    const shown = framedRect(frame, next);
    expect(shown.x).toBeGreaterThanOrEqual(0);
    expect(shown.x + shown.width).toBeLessThanOrEqual(photo.width + 1e-6);
    expect(shown.y + shown.height).toBeLessThanOrEqual(photo.height + 1e-6);
    view = next;
  }
  const aim = { x: 30, y: -20 };
  // With the same place for from and to, this is zoom alone. The point under the aim is (aim −
  // pan) / zoom: 30 / 2 is 15 before, and it must still be 15 at zoom 4.
  const closer = moveView(frame, { zoom: 2, pan: { x: 0, y: 0 } }, aim, aim, 4);
  expect([(aim.x - closer.pan.x) / 4, (aim.y - closer.pan.y) / 4]).toEqual([15, -10]);
});

const [topLeft, bottomRight] = [
  { left: true, top: true },
  { left: false, top: false },
];
const middle: Rect = { x: 1000, y: 1000, width: 1000, height: 1000 };

// Each row has the rectangle at the start, the corner, the distance in x and y, the ratio or null
// for a free one, and the expected left, top, width and height. The corner opposite the dragged
// one stays put: in the flat ratio, 1840 + 160 and 1960 + 40 are both still 2000. There the least
// height of 40 asks for a width of 160.
test.each([
  ["no smaller than 40", middle, bottomRight, -5000, -5000, null, [1000, 1000, 40, 40]],
  ["no further than the edge", middle, topLeft, -5000, -5000, null, [0, 0, 2000, 2000]],
  ["in its ratio", middle, bottomRight, 1000, 500, 2, [1000, 1000, 2000, 1000]],
  // The height is dragged through zero: the frame must not jump open again.
  ["in its ratio past the corner", middle, bottomRight, 0, -1200, 1, [1000, 1000, 40, 40]],
  ["in a flat ratio", middle, topLeft, 990, 990, 4, [1840, 1960, 160, 40]],
] as const)("a dragged corner stays %s", (_, start, corner, x, y, aspect, expected) => {
  const { x: left, y: top, width, height } = dragCorner(start, corner, { x, y }, aspect, photo);
  expect([left, top, width, height]).toEqual(expected);
});

test("a tilted picture leaves no corner of its frame empty", () => {
  for (const tilt of [-45, -10, 3, 45]) {
    const grown = tiltCoverScale(photo.width, photo.height, tilt);
    // Turned back by the tilt, a corner of the frame can be compared with the picture's own
    // upright sides.
    const angle = (-tilt * Math.PI) / 180;
    // Two corners are enough: the other two lie opposite through the centre and give the same
    // distances.
    for (const [x, y] of [
      [2000, 1500],
      [-2000, 1500],
    ] as const) {
      // The frame's corner, seen from the tilted picture.
      const across = Math.abs(x * Math.cos(angle) - y * Math.sin(angle));
      const along = Math.abs(x * Math.sin(angle) + y * Math.cos(angle));
      expect(across).toBeLessThanOrEqual(2000 * grown + 1e-6);
      // The height is the tight side here: at 45° the second corner lies about 2475 along it, so
      // the picture must grow at least 1.65 times.
      expect(along).toBeLessThanOrEqual(1500 * grown + 1e-6);
    }
  }
});
