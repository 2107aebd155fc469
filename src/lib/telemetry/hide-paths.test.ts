/*
 * Runs a hider with one known folder over messages with quoted and bare paths, then over long
 * texts full of quotes.
 */
import { expect, test } from "vitest";
import { pathHider } from "./hide-paths";

const hide = pathHider(["/data/anna"]);

// In the last row nothing is quoted: the given folder and a home that wasn't given both read `~`.
test.each([
  ["open '/srv/a b/c.txt' isn't allowed, use 'safe'", "open [path] isn't allowed, use 'safe'"],
  ["copyfile '/srv/a' -> '/srv/b'", "copyfile [path] -> [path]"],
  [`stat "C:\\\\Docs\\\\a" and "b"`, 'stat [path] and "b"'],
  ["open '/srv/o'brien/the boys' songs/a' failed", "open [path] failed"],
  ["at /data/anna/a.js and /home/boris/b.js", "at ~/a.js and ~/b.js"],
])("%s becomes %s", (text, expected) => {
  expect(hide(text)).toBe(expected);
});

test("a text full of quotes and paths costs no second", () => {
  const startedAt = performance.now();
  for (const piece of ["'/", "'/ ", "'/x /"]) hide(piece.repeat(50_000));
  expect(performance.now() - startedAt).toBeLessThan(1000);
});
