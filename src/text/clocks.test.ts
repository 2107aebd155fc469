/*
 * Checks the clocks at their edges: fractions are cut rather than rounded, a negative length shows
 * zero, and only `formatDuration` carries 60 minutes into an hour.
 */
import { expect, test } from "vitest";
import {
  formatDuration,
  formatPlayClock,
  formatPreviewClock,
  formatRecordingClock,
} from "./clocks";

test.each([
  [formatDuration, 59.9, "0:59"],
  [formatDuration, 3599, "59:59"],
  [formatDuration, 3725, "1:02:05"],
  [formatDuration, -5, "0:00"],
  [formatPlayClock, 3725, "62:05"],
  [formatRecordingClock, 1550, "0:01,5"],
  [formatPreviewClock, 65.25, "1:05,25"],
])("%o of %d is %s", (format, value, expected) => {
  expect(format(value)).toBe(expected);
});
