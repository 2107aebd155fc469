/*
 * Sends isStrayClick one sequence of clicks; it remembers the last accepted click between calls,
 * so their order matters.
 */
import { expect, test } from "vitest";
import { isStrayClick } from "./stray-click";

test("a double click answers one row, though the next one has moved up by its second half", () => {
  const [first, second, third] = [{}, {}, {}] as [Element, Element, Element];
  const isMeant = (currentTarget: Element, timeStamp: number, clientY = 20, detail = 1) =>
    !isStrayClick({ currentTarget, timeStamp, clientX: 10, clientY, detail });

  expect(isMeant(first, 1000)).toBe(true);
  // This click isn't remembered, so the one at 1600 is measured from 1000.
  expect(isMeant(second, 1200)).toBe(false);
  // Whoever goes through a list without haste is never held up for long.
  expect(isMeant(second, 1600)).toBe(true);
  expect(isMeant(third, 1700, 80)).toBe(true);
  expect(isMeant(first, 1800, 0, 0)).toBe(true);
});
