/*
 * Pins which typed words find a text, with Russian and English names in mixed case.
 */
import { expect, test } from "vitest";
import { holdsSought } from "./holds-sought";

test.each([
  ["Алёна Ёлкина", "алена", true],
  ["Алена Елкина", "Ёлк", true],
  ["Anna", "ann b", false],
])("%s holds %s: %s", (text, typed, isHeld) => {
  expect(holdsSought(text, typed)).toBe(isHeld);
});
