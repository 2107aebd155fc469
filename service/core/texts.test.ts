import { expect, test } from "vitest";
import { plainLine } from "./texts";

test.each([
  ["  Anna \n Lind ", "Anna Lind"],
  ["photo\u202Egpj.exe", "photogpj.exe"],
  ["An\u200Bna\u2060\u00AD\uFEFF", "Anna"],
  ["Anna\u200D", "Anna"],
  ["\u3164 \u2800 \u200F", ""],
  ["\u180B\u180D \uFFF9 \u0301", ""],
  // What belongs to a letter or an emoji stays.
  ["👩‍👩‍👧 ❤️ 🏴󠁧󠁢󠁥󠁮󠁧󠁿", "👩‍👩‍👧 ❤️ 🏴󠁧󠁢󠁥󠁮󠁧󠁿"],
  ["می‌خواهم क्‍ष", "می‌خواهم क्‍ष"],
])("%j shows as %j", (text, shown) => {
  expect(plainLine(text)).toBe(shown);
});
