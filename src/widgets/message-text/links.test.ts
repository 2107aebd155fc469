/*
 * Holds tables of examples for two questions about links: which address a written one becomes, and
 * whether the words of a link claim another target than its real one. Each row is a test of its
 * own, with the expected answer in the last column. Rows that differ in one detail show where the
 * line between asking and not asking runs.
 */
import { expect, test, vi } from "vitest";
import { isMaskedLink, safeHref } from "./links";

vi.mock("@/lib/app-config", () => ({
  appConfig: { web: { baseUrl: "https://ulmera.example" } },
}));

// A scheme is compared in small letters but handed back as written. In "localhost:3000" the part
// before the colon reads as a scheme, and as it isn't an allowed one the result is "#".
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
  ["http.example", "http.example", false],
  ["bank.example", "https://", true],
  ["https://банк.рф", "https://evil.example", true],
  ["https://банк.рф/вход", "https://банк.рф", false],
  ["bаnk.example (with a Cyrillic letter)", "https://bank.example", true],
  [" bank.example", "https://evil.example", true],
  ["\u200bbank\u2060.example", "https://evil.example", true],
  ["...и так далее", "https://evil.example", false],

  // Something stands before the address.
  ["👉 https://bank.example", "https://evil.example", true],
  ["👉 https://bank.example", "https://bank.example/in", false],
  ["(bank.example)", "https://evil.example", true],
  ["(Bank.example)", "https://bank.example", false],
  ["Sign in: https://bank.example", "https://evil.example", true],
  ["Sign in:https://bank.example/a", "https://www.bank.example/b", false],
  ["Your bank, www.bank.example", "https://evil.example", true],
  ["Here is your\nwww.bank.example", "https://evil.example", true],
  ["https://user@bank.example", "https://evil.example", true],
  ["https://bank.example@evil.example", "https://evil.example", true],
  ["bank。example", "https://evil.example", true],
  ["你好。世界", "https://news.example", false],
  // What people write honestly asks nothing.
  ["📎 Смета.xlsx", "https://disk.example/1", false],
  ["see README.md", "https://code.example/readme", false],
  ["version 2.0 of bank.example", "https://news.example", false],
  ["https://archive.example/https://bank.example", "https://archive.example/1", false],
  ["archive.example/https://bank.example", "https://archive.example/1", false],
  ["that kitten, awww.so cute", "https://cats.example", false],

  // An address or a name by itself.
  ["anna@bank.example", "https://evil.example", true],
  ["anna.k@bank.example", "mailto:Anna.K@bank.example?subject=Hi", false],
  ["anna@bank.example", "mailto:thief@evil.example", true],
  ["anna@bank.example", "https://bank.example/people/anna", false],
  ["write to anna@bank.example", "https://bank.example/contact", false],
  ["@anna", "https://evil.example/anna", true],
  ["👉 @anna", "https://evil.example/anna", true],
  ["@anna", "https://ulmera.example/@anna", false],
  ["thanks to @anna", "https://news.example", false],
])("%s on %s pretends to lead elsewhere: %s", (text, url, expected) => {
  expect(isMaskedLink(text, url)).toBe(expected);
});
