/*
 * Checks the swipe decisions with plain numbers on both sides of their limits.
 */
import { expect, test } from "vitest";
import { isSwipeCommitted, swipeAxis, swipeReleaseAction } from "./swipe";

// Sideways must exceed 1.5 times the other way: 20 against 14 fails, as 21 is needed.
test.each([
  [11, 11, "undecided"],
  [20, 5, "horizontal"],
  [20, 14, "vertical"],
  [5, 20, "vertical"],
  [-20, 0, "vertical"],
])("a finger that moved by %i and %i goes %s", (dx, dy, axis) => {
  expect(swipeAxis(dx, dy)).toBe(axis);
});

// At a width of 400, 0.35 of it makes 140 far enough.
test.each([
  ["a third of the way, slowly", 120, 0.1, false],
  ["far enough", 140, 0, true],
  ["a flick", 50, 1, true],
  ["a twitch", 30, 2, false],
])("%s", (_, distance, velocity, isBack) => {
  expect(isSwipeCommitted(distance, velocity, 400)).toBe(isBack);
});

// Half of the 72 px button, 36, opens.
test.each([
  [30, 0, "close"],
  [36, 0, "open"],
  [140, 0, "delete"],
  [45, 0.6, "delete"],
] as const)("a row pushed by %i at %f px/ms: %s", (distance, velocity, action) => {
  expect(swipeReleaseAction(distance, velocity, 400)).toBe(action);
});
