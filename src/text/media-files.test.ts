/*
 * Pins the label cut from a file name: letters and digits only, four at most, in capitals.
 */
import { expect, test } from "vitest";
import { fileExtensionLabel } from "./media-files";

test.each([
  ["report.final.PDF", "PDF"],
  ["archive.tar.gz", "GZ"],
  ["README", "READ"],
  ["план.черт-еж", "ЧЕРТ"],
  ["", ""],
])("%s is a file of the kind %s", (fileName, expected) => {
  expect(fileExtensionLabel({ fileName })).toBe(expected);
});
