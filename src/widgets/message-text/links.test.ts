import { expect, test } from "vitest";
import { isMaskedLink, safeHref } from "./links";

test.each([
  [" example.com/a ", "https://example.com/a"],
  ["HTTPS://example.com", "HTTPS://example.com"],
  ["mailto:a@b.example", "mailto:a@b.example"],
  ["javascript:alert(1)", "#"],
  ["JavaScript:alert(1)", "#"],
  ["data:text/html,x", "#"],
  ["localhost:3000", "#"],
])("%s leads to %s", (value, expected) => {
  expect(safeHref(value)).toBe(expected);
});

test.each([
  ["the map", "https://evil.example", false],
  ["https://www.bank.example/in", "https://bank.example/in", false],
  ["bank.example", "https://evil.example/bank.example", true],
  ["Bank.example", "https://bank.example", true],
  ["bank.example", "https://", true],
  ["https://банк.рф", "https://evil.example", true],
  ["https://банк.рф/вход", "https://банк.рф", false],
  ["bаnk.example (with a Cyrillic letter)", "https://bank.example", true],
  [" bank.example", "https://evil.example", true],
  ["\u200bbank\u2060.example", "https://evil.example", true],
  ["...и так далее", "https://evil.example", false],
])("%s on %s pretends to lead elsewhere: %s", (text, url, expected) => {
  expect(isMaskedLink(text, url)).toBe(expected);
});
