import { expect, test } from "vitest";
import { foundSpans } from "./found-words";

const marked = (text: string, query: string) =>
  foundSpans(text, query).reduceRight(
    (rest, [start, end]) => `${rest.slice(0, start)}[${rest.slice(start, end)}]${rest.slice(end)}`,
    text,
  );

test.each([
  ["Ёлка and lamps, lamps", "lamp елка", "[Ёлка] and [lamp]s, [lamp]s"],
  ["İstanbul lamps", "lamps", "İstanbul [lamps]"],
  ["lantern", "lant ante", "[lante]rn"],
  ["nothing", "lamp", "nothing"],
])("%s, searched for %s", (text, query, shown) => {
  expect(marked(text, query)).toBe(shown);
});
