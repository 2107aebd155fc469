/*
 * Pins down what the sanitizer lets through: texts lose tokens, queries and opaque parts of paths,
 * and values become plain data within a byte budget. Very long input has to stay quick. The last
 * test compares the byte count, on which the budget test relies, with the platform's own encoder.
 */
import { expect, test, vi } from "vitest";
import { bytes } from "./bytes";
import { diagnosticValue, sanitizeText } from "./sanitize";

const jwt = "eyJhbGciOi.eyJzdWIiOi.c2lnbmF0dXJl";

// What stands around a secret has to survive. A question mark counts only behind a path:
// `who?me=/a?b` keeps its first and loses what follows the second.
test.each([
  ["Authorization: bearer abc.def==", "Authorization: [REDACTED] [REDACTED]"],
  [`sent ${jwt}!`, "sent [REDACTED]!"],
  [`at a-${jwt}-.b, x.y.${jwt}`, "at a-[REDACTED]-.b, x.y.[REDACTED]"],
  ["eyJ.a.b", "eyJ.a.b"],
  ["token=value&a=1", "token=[REDACTED]&a=1"],
  ['{"csrf_token": "x1", "b": 2}', '{"csrf_token": "[REDACTED]", "b": 2}'],
  ["see https://me:pw@Web.Example:443/a/b?c=1#d) now", "see https://web.example/a/b) now"],
  ["at http://[broken, then", "at [URL] then"],
  ["see /chat/123?msg=5", "see /chat/123"],
  ["a/b?c and ../x#y/z?q then d?e", "a/b and ../x then d?e"],
  ["who?me=/a?b", "who?me=/a"],
  ["(/a?) /b? c", "(/a?) /b? c"],
  ...["/v1/auth/flow/", "/+", "/%2B", "/join/", "/call/"].map((path) => [
    `at https://a.example${path}kTq8_fZ-2hYx0aLw9sMvRb/resend, ${path}kTq8_fZ-2hYx0aLw9sMvRb`,
    `at https://a.example${path}[REDACTED]/resend, ${path}[REDACTED]`,
  ]),
  ["at /src/chats/join/JoinCard.tsx", "at /src/chats/join/JoinCard.tsx"],
  ["x".repeat(5000), "x".repeat(4096)],
])("%s becomes %s", (text, expected) => {
  expect(sanitizeText(text)).toBe(expected);
});

// These are 2,080,000 and 200,000 characters long. A pattern that ran to the end from every
// possible beginning would take time that grows with the square of the length.
test.each([
  ["a picture in its text", "iVBORw0KGgo/AAAA/NSUhEUgAA".repeat(80_000)],
  ["beginnings of tokens", "eyJ-".repeat(50_000)],
])("an error with %s costs no second", (_, text) => {
  const startedAt = performance.now();
  expect(sanitizeText(text)).toHaveLength(4096);
  expect(performance.now() - startedAt).toBeLessThan(1000);
});

test("values are told as plain data, without what is private, and nothing of them runs", () => {
  // One spy serves as accessor, as plain function and as `toJSON`, so a single check at the end
  // covers all three.
  const getter = vi.fn();
  // Met twice but not inside of itself, so it comes out whole both times, whereas `loop` ends as a
  // cycle.
  const shared = { on: true };
  const loop: Record<string, unknown> = { self: null };
  loop.self = loop;
  const value = {
    password: "1234",
    displayName: "Anna",
    textScale: 1.2,
    link: "/chat/1?secret=2",
    none: undefined,
    odd: [Number.NaN, 10n, getter, Symbol("x"), new Date(Number.NaN), new Date(0)],
    twice: [shared, shared],
    loop,
    bytes: new Uint8Array(3),
    holes: new Array(2),
    get computed() {
      return getter();
    },
    toJSON: getter,
  };
  expect(diagnosticValue(value)).toEqual({
    password: "[REDACTED]",
    displayName: "[REDACTED]",
    textScale: 1.2,
    link: "/chat/1",
    none: null,
    odd: ["NaN", "10", "[function]", "[symbol]", null, "1970-01-01T00:00:00.000Z"],
    twice: [shared, shared],
    loop: { self: { omitted: "cycle" } },
    bytes: { type: "bytes", length: 3 },
    holes: ["[accessor]", "[accessor]"],
    computed: "[accessor]",
    toJSON: "[function]",
  });
  expect(getter).not.toHaveBeenCalled();
  // Listing its keys throws; that must cost this one entry, not the whole call.
  const unreadable = new Proxy(
    {},
    {
      ownKeys: () => {
        throw new Error("no");
      },
    },
  );
  expect(diagnosticValue([unreadable])).toEqual([{ omitted: "unreadable" }]);
});

test("no value costs more than its budget", () => {
  // One byte decides: below 160 even a single letter is left out, at 160 there is room for the
  // mark.
  expect(diagnosticValue("a", 159)).toEqual({ omitted: "byte_budget" });
  expect(diagnosticValue("long enough", 160)).toBe("[truncated]");
  expect(diagnosticValue("x".repeat(600), 512)).toBe(`${"x".repeat(50)}[truncated]`);
  expect(diagnosticValue("x".repeat(4000), 2048)).toMatch(/^x+\[truncated\]$/);
  const numbers = Array.from({ length: 250 }, (_, index) => index);
  expect(diagnosticValue(numbers)).toEqual([...numbers.slice(0, 100), { omitted: 150 }]);
  let deep: unknown = "bottom";
  for (let level = 0; level < 9; level++) deep = [deep];
  expect(JSON.stringify(diagnosticValue(deep))).toContain("diagnostic_budget");
  // Cyrillic letters take two bytes each and the control character becomes six as JSON, so a
  // budget counted in characters would be overrun.
  const many = Object.fromEntries(numbers.map((number) => [`ключ ${number}`, "привет \u0001"]));
  for (const budget of [200, 512, 3000, 16_384]) {
    expect(bytes(diagnosticValue(many, budget))).toBeLessThanOrEqual(budget);
    expect(diagnosticValue(many, budget)).toHaveProperty("omittedKeys");
  }
});

// Covers characters of one to four bytes, escapes, and half of a pair, which JSON.stringify writes
// as a six-character escape.
test.each(["plain", "привет", "a\ud83d\ude00b", '\u20ac\n"', "\ud800"])(
  "the bytes of %j are those that are sent",
  (text) => {
    expect(bytes({ text })).toBe(new TextEncoder().encode(JSON.stringify({ text })).length);
  },
);
