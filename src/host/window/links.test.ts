/*
 * Checks which links and addresses get through, and in what form they come out.
 */
import { expect, test, vi } from "vitest";
import { linkIn, openExternally, ulmeraUrlToRoute } from "./links";

// However many slashes follow the scheme, one is left, since two at the start would name another
// server. The scheme is matched letter by letter, so capitals give null.
test.each([
  ["ulmera://call/x?a=1#b", "/call/x?a=1#b"],
  ["ulmera:///call/x", "/call/x"],
  ["ulmera:////elsewhere.test/x", "/elsewhere.test/x"],
  ["ulmera://", "/"],
  ["ULMERA://call/x", null],
  ["https://ulmera.test/call/x", null],
])("%s leads to %s", (link, route) => {
  expect(ulmeraUrlToRoute(link)).toBe(route);
});

test("among arguments only a link is one", () => {
  expect(linkIn(["app", "--x=ulmera://a", "ulmera://b", "ulmera://c"])).toBe("ulmera://b");
  expect(linkIn(["app"])).toBeNull();
});

test("other programs get only what belongs to them", () => {
  const openExternal = vi.fn(async () => {});
  const toolkit = { shell: { openExternal } } as never;
  const wanted = ["https://a.test/?q=%22", "http://a.test/", "mailto:a@b.test", "tel:123"];
  // Parsing adds the missing slash, lowers the scheme and encodes the quote. Of the addresses
  // added below, the bare "a" can't be parsed and the others fail by their scheme.
  const given = ['https://a.test?q="', "HTTP://a.test", "mailto:a@b.test", "tel:123"];
  for (const url of [...given, "file:///etc/passwd", "javascript:alert(1)", "smb://a", "a"]) {
    openExternally({ toolkit }, url);
  }
  expect(openExternal.mock.calls.flat()).toEqual(wanted);
});
