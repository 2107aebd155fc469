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

test("of many passwords two are looked at at once and a hundred wait, which keeps nobody else waiting", async () => {
  const order: string[] = [];
  const ask = (who: string) =>
    passwordMatches("a guess", "", who)
      .finally(() => order.push(who))
      .catch((error) => error.code);
  const told = Array.from({ length: 110 }, () => ask("stranger"));
  const others = ["anna", "oleg"].map(ask);
  expect(underWay).toHaveLength(2);
  for (let next = underWay.shift(); next; next = underWay.shift()) {
    next();
    await new Promise((resolve) => setImmediate(resolve));
  }
  const answers = await Promise.all(told);
  expect(answers.filter((answer) => answer === false)).toHaveLength(102);
  expect(answers.slice(102)).toEqual(Array(8).fill("busy"));
  expect(await Promise.all(others)).toEqual([false, false]);
  const served = order.filter((_, index) => index >= 8); // Refusals come at once.
  expect(served.indexOf("oleg")).toBeLessThan(6);
  expect(scrypt).toHaveBeenCalledTimes(104);
});
