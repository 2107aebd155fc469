import { expect, test } from "vitest";
import { byteRange } from "./byte-range";

test.each([
  [undefined, null],
  ["bytes=0-", { start: 0, end: 99 }],
  ["bytes=10-19", { start: 10, end: 19 }],
  ["bytes=90-200", { start: 90, end: 99 }],
  ["bytes=-10", { start: 90, end: 99 }],
  ["bytes=-500", { start: 0, end: 99 }],
  ["bytes=100-", "none"],
  ["bytes=-0", "none"],
  ["bytes=0-9,20-29", null],
  ["bytes=20-10", null],
  ["lines=1-2", null],
])("the range %s of 100 bytes", (header, range) => {
  expect(byteRange(header, 100)).toEqual(range);
});

test("a range without an end comes in pieces", () => {
  const mebibyte = 1024 * 1024;
  expect(byteRange("bytes=5-", 9 * mebibyte)).toEqual({ start: 5, end: mebibyte + 4 });
});
