/*
 * Checks the limit of the doubling wait and the bounds of its spread.
 */
import { expect, test } from "vitest";
import { doublingDelay, spreadDelay } from "./back-off";

test("waits double up to the limit, however many failures came before", () => {
  // 2 ** 5000 overflows to Infinity, which the limit still turns into 30,000.
  const waits = [0, 1, 2, 4, 5, 6, 5000].map((failures) => doublingDelay(failures, 1000, 30_000));
  expect(waits).toEqual([1000, 2000, 4000, 16_000, 30_000, 30_000, 30_000]);
});

test("the random part stays between its bounds", () => {
  expect([0, 0.5, 1].map((random) => spreadDelay(1000, 0.5, 1.25, () => random))).toEqual([
    500, 875, 1250,
  ]);
});
