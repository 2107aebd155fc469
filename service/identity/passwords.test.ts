import { scrypt } from "node:crypto";
import { expect, test, vi } from "vitest";
import { passwordMatches } from "./passwords";

/** Answers of the slow work that wait. */
const underWay: (() => void)[] = vi.hoisted(() => []);
vi.mock("node:crypto", async (load) => ({
  ...(await load<typeof import("node:crypto")>()),
  scrypt: vi.fn((...given: unknown[]) => {
    const done = given.at(-1) as (error: null, key: Buffer) => void;
    underWay.push(() => done(null, Buffer.alloc(32)));
  }),
}));

test("of many passwords two are looked at at once, a hundred wait, and the others are refused", async () => {
  const told = Array.from({ length: 110 }, () =>
    passwordMatches("a guess", "").catch((error) => error.code),
  );
  expect(underWay).toHaveLength(2);
  for (let next = underWay.shift(); next; next = underWay.shift()) {
    next();
    await new Promise((resolve) => setImmediate(resolve));
  }
  const answers = await Promise.all(told);
  expect(answers.filter((answer) => answer === false)).toHaveLength(102);
  expect(answers.slice(102)).toEqual(Array(8).fill("busy"));
  expect(scrypt).toHaveBeenCalledTimes(102);
});
