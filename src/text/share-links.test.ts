/*
 * Checks how share links are read and built, against two known origins: the configured web address
 * and a stubbed page location. appConfig is one shared object, so the address set before the tests
 * is put back after them, and the test that empties it in between restores it itself.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { appConfig } from "@/lib/app-config";
import {
  callLink,
  findJoinLinkInText,
  handleLink,
  httpUrlOrNull,
  inviteLink,
  parseDeepLink,
  parseJoinLink,
} from "./share-links";

const { baseUrl } = appConfig.web;
beforeAll(() => {
  // The extra slashes must not show up in built links.
  appConfig.web.baseUrl = "https://ulmera.test//";
  vi.stubGlobal("location", { href: "http://localhost:8080/#/chats" });
});
afterAll(() => {
  appConfig.web.baseUrl = baseUrl;
  vi.unstubAllGlobals();
});

describe("pasted links", () => {
  const handle = { kind: "handle", handle: "team" };
  const secret = { kind: "secret", secret: "AbC-9" };
  test.each([
    [" @team ", handle],
    ["ulmera://@team", handle],
    ["ulmera:///@team/", handle],
    ["https://ulmera.test/#/@team", handle],
    ["https://ulmera.test/%40team", handle],
    ["http://localhost:8080/@team", handle],
    ["+AbC-9", secret],
    ["AbC-9", secret],
    ["https://ulmera.test/join/AbC-9/?from=mail", secret],
    ["ULMERA://call/x", { kind: "call", secret: "x" }],
    ["", null],
    ["@te", null],
    [`@${"a".repeat(33)}`, null],
    ["two words", null],
    ["https://ulmera.test/@te", null],
    ["https://ulmera.test/%E0", null],
    ["https://elsewhere.test/@team", null],
    ["https://ulmera.test@elsewhere.test/@team", null],
    ["ftp://ulmera.test/@team", null],
    ["https://", null],
    ["javascript:alert(1)", null],
  ])("%j", (text, expected) => {
    expect(parseJoinLink(text)).toEqual(expected);
  });

  test("the first share link in a text counts, without the punctuation after it", () => {
    // The first address has a foreign origin and the second a stray percent sign, so the third is
    // the first that parses, once ")." is cut off its end.
    const text =
      'See http://a.test, "https://ulmera.test/%" (https://ulmera.test/+AbC-9). ulmera://@team';
    expect(findJoinLinkInText(text)).toEqual(secret);
    expect(findJoinLinkInText("AbC-9 @team")).toBeNull();
  });
});

test("share links need a web address", () => {
  expect([handleLink("team"), handleLink(""), inviteLink("a"), callLink("b")]).toEqual([
    "https://ulmera.test/@team",
    null,
    "https://ulmera.test/+a",
    "https://ulmera.test/call/b",
  ]);
  const configured = appConfig.web.baseUrl;
  appConfig.web.baseUrl = "";
  expect([handleLink("team"), inviteLink("a"), callLink("b")]).toEqual([null, null, null]);
  appConfig.web.baseUrl = configured;
});

// Leading slashes shrink to one, and unlike in parseJoinLink the scheme has to be in lower case.
test.each([
  ["ulmera://chat/42?msg=7", "/chat/42?msg=7"],
  ["ulmera:///chat/42?msg=7", "/chat/42?msg=7"],
  ["ulmera:////elsewhere.test", "/elsewhere.test"],
  ["Ulmera://chat/42", null],
  ["https://ulmera.test/chat/42", null],
  ["", null],
])("the deep link %j leads to %j", (link, path) => {
  expect(parseDeepLink(link)).toBe(path);
});

test.each([
  ["HTTPS://X.org", "https://x.org/"],
  ["x.org", null],
  ["javascript:alert(1)", null],
])("%j as a web address is %j", (text, expected) => {
  expect(httpUrlOrNull(text)).toBe(expected);
});
