/*
 * Checks that an absolute address is kept, that a relative one takes the page's host and matching
 * protocol, and that a page without http is refused.
 */
import { afterEach, expect, test, vi } from "vitest";
import { resolveWsUrl } from "./ws-url";

afterEach(() => vi.unstubAllGlobals());

test.each([
  ["wss://chat.test/ws", "file:///app/index.html", "wss://chat.test/ws"],
  ["/ws", "https://ulmera.test/app/", "wss://ulmera.test/ws"],
  ["/ws", "http://127.0.0.1:8080/", "ws://127.0.0.1:8080/ws"],
])("%s on a page at %s is %s", (configured, page, address) => {
  // A `URL` has the `protocol` and `href` that the function reads from `location`.
  vi.stubGlobal("location", new URL(page));
  expect(resolveWsUrl(configured)).toBe(address);
});

test("a page from the disk has no service beside it", () => {
  vi.stubGlobal("location", new URL("file:///app/index.html"));
  expect(() => resolveWsUrl("/ws")).toThrow(
    "ulmera.wsUrl: относительный URL не работает вне http(s)",
  );
});
