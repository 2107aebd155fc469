import { expect, test } from "vitest";
import { answerTo } from "./lamplighter";

test.each([
  ["Погода", "en", /^К вечеру/],
  ["Weather", "ru", /^Clear/],
  ["/weather", "ru", /^К вечеру/],
  ["Море", "ru", /^Я понимаю только/],
] as const)("“%s” is answered in the language it was asked in (%s)", (text, language, answer) => {
  expect(answerTo(text, language, true)?.text).toMatch(answer);
});
