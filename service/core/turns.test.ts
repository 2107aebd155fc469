import { expect, test } from "vitest";
import { Turns } from "./turns";

/** Work that nothing can interrupt. */
function busy(ms: number): void {
  const end = performance.now() + ms;
  while (performance.now() < end);
}

test("what one person asks for is done at once and in order, until others have a turn", async () => {
  const turns = new Turns();
  const done: string[] = [];
  const ask = (who: string, what: string, ms: number) =>
    turns.take(who, () => {
      busy(ms);
      done.push(what);
    });
  ask("anna", "quick", 0);
  expect(done).toEqual(["quick"]);
  for (let count = 1; count <= 4; count++) ask("tom", `long ${count}`, 10);
  ask("anna", "hello", 0);
  expect(done).toEqual(["quick", "long 1", "hello"]);
  await expect.poll(() => done.slice(3)).toEqual(["long 2", "long 3", "long 4"]);
});

test("long work goes on in steps beside everything else", async () => {
  const turns = new Turns();
  let steps = 0;
  function* long() {
    while (++steps < 20) {
      busy(3);
      yield;
    }
    return "found";
  }
  const found = turns.run("tom", long());
  const stepsAtHello = await new Promise((resolve) => turns.take("anna", () => resolve(steps)));
  expect(stepsAtHello).toBeLessThan(10);
  const own = new Promise((resolve) => turns.take("tom", () => resolve(steps)));
  expect(await own).toBeLessThan(20);
  expect(await found).toBe("found");
  function* failing() {
    yield;
    throw new Error("no such thing");
  }
  await expect(turns.run("tom", failing())).rejects.toThrow("no such thing");
});

test("nothing is done after the end", async () => {
  const turns = new Turns();
  let count = 0;
  for (let index = 0; index < 3; index++) {
    turns.take("tom", () => {
      busy(10);
      count++;
    });
  }
  turns.stop();
  turns.take("anna", () => count++);
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(count).toBe(1);
});
