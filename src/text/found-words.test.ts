/*
 * Checks where the words of a search are marked in a text, and whether a typed text is found in a
 * name.
 */
import { expect, test } from "vitest";
import { foundSpans, holdsSought } from "./found-words";

/**
 * Goes from the last span to the first, so the brackets don't shift offsets still to come.
 */
const marked = (text: string, query: string) =>
  foundSpans(text, query).reduceRight(
    (rest, [start, end]) => `${rest.slice(0, start)}[${rest.slice(start, end)}]${rest.slice(end)}`,
    text,
  );

// "İ" grows to two units in lower case, which must not move later marks. "lant" (0 to 4) and
// "ante" (1 to 5) overlap and merge.
test.each([
  ["Ёлка and lamps, lamps", "lamp елка", "[Ёлка] and [lamp]s, [lamp]s"],
  ["İstanbul lamps", "lamps", "İstanbul [lamps]"],
  ["lantern", "lant ante", "[lante]rn"],
  ["nothing", "lamp", "nothing"],
])("%s, searched for %s", (text, query, shown) => {
  expect(marked(text, query)).toBe(shown);
});

// The typed text must occur as a whole, blank included.
test.each([
  ["Алёна Ёлкина", "алена", true],
  ["Алена Елкина", "Ёлк", true],
  ["Anna", "ann b", false],
])("%s holds %s: %s", (text, typed, isHeld) => {
  expect(holdsSought(text, typed)).toBe(isHeld);
});
