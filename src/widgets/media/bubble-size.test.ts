/*
 * Checks the drawn width of pictures, alone and with words below.
 */
import { expect, test } from "vitest";
import { mediaBubbleSize } from "./bubble-size";

// 900 by 1600 shrinks to a quarter to be 400 high, so it is 225 wide, and words widen it to 320.
test.each([
  [4000, 3000, 420, 420],
  [100, 100, 200, 320],
  [4, 3, 200, 320],
  [10, 400, 120, 320],
  [900, 1600, 225, 320],
  [1778, 1000, 420, 420],
])("%i by %i is %i wide, with words %i", (width, height, alone, withText) => {
  expect(mediaBubbleSize(width, height)).toBe(alone);
  expect(mediaBubbleSize(width, height, { hasText: true })).toBe(withText);
});
