import { expect, test } from "vitest";
import { foundExcerpt, splitFound } from "./found-words";

const marked = (text: string, query: string) =>
  splitFound(text, query)
    .map((piece) => (piece.isFound ? `[${piece.text}]` : piece.text))
    .join("");

test.each([
  ["Ёлка and lamps, lamps", "lamp елка", "[Ёлка] and [lamp]s, [lamp]s"],
  ["İstanbul lamps", "lamps", "İstanbul [lamps]"],
  ["lantern", "lant ante", "[lante]rn"],
  ["nothing", "lamp", "nothing"],
])("%s, searched for %s", (text, query, shown) => {
  expect(marked(text, query)).toBe(shown);
});

const filling = "so it went on and on for a very long while without any end ".repeat(3);

test.each([
  ["lamps stand here", "lamps here", null],
  [
    `The first lamp burns. ${filling}Then the rope broke at last`,
    "lamp rope",
    "The first lamp burns. so … Then the rope broke at last",
  ],
  [`${filling}the rope broke`, "rope", "… end the rope broke"],
])("an excerpt shows where the words are", (text, query, excerpt) => {
  expect(foundExcerpt(text, query)).toBe(excerpt);
});
