import { expect, test } from "vitest";
import { peerColorVar, rgbFromInt } from "./colours";

test.each([
  [undefined, 0],
  ["a", 1],
  // Its hash passes 2³¹ several times and ends below zero.
  ["3f2b8c1e-5d4a-4e6f-9a7b-0c1d2e3f4a5b", 10],
])("the colour of %s is number %i", (id, index) => {
  expect(peerColorVar(id)).toBe(`var(--peer-color-${index})`);
});

test("a stored colour is read as red, green, blue", () => {
  expect(rgbFromInt(0x8eee98)).toBe("rgb(142 238 152)");
});
