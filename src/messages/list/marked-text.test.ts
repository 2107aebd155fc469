/*
 * Checks both ways of marking a part of a sentence: brackets and invisible characters round names.
 */
import { expect, test } from "vitest";
import { markedName, splitMarkedText, splitNames } from "./marked-text";

// The closing pair is sought from one character past the opening one, so an empty "[[]]" marks
// nothing.
test.each([
  ["Kira pinned a [[message]]", ["Kira pinned a ", "message", ""]],
  ["a [[b]] c [[d]] e", ["a [[b]] c ", "d", " e"]],
  ["a [[b", ["a [[b", "", ""]],
  ["a [[]] b", ["a [[]] b", "", ""]],
  ["nothing", ["nothing", "", ""]],
])("the marked part of %j", (text, expected) => {
  expect(splitMarkedText(text)).toEqual(expected);
});

test("names are found in the sentences that they were put into", () => {
  const pieces = splitNames(`${markedName("Kira")} removed ${markedName("Lev")}`);
  expect(pieces.map(({ text, isName }) => (isName ? `*${text}*` : text))).toEqual([
    "*Kira*",
    " removed ",
    "*Lev*",
  ]);
});
