/*
 * Checks that cutting a text keeps emoji whole and counts the ellipsis towards the limit.
 */
import { expect, test } from "vitest";
import { truncateWithEllipsis } from "./characters";

test.each([
  ["abc", 3, "abc"],
  ["abcd", 3, "ab…"],
  ["a😀bc", 3, "a…"],
  ["a😀bc", 4, "a😀…"],
  ["a👩‍👩‍👧bc", 7, "a…"],
])("%s cut to %i is %s", (text, max, expected) => {
  expect(truncateWithEllipsis(text, max)).toBe(expected);
});
