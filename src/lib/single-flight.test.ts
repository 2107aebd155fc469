/*
 * Checks by shared promises and call counts when SingleFlight joins callers and when it starts a
 * new run.
 */
import { expect, test, vi } from "vitest";
import { SingleFlight } from "./single-flight";

test("callers share a run per key, and a failed run doesn't stay", async () => {
  const flight = new SingleFlight<string>();
  const work = vi.fn(async () => "first");
  const [a, b, other] = [
    flight.run("a", work),
    flight.run("a", work),
    flight.run("b", async () => "other"),
  ];
  expect(await Promise.all([a, b, other])).toEqual(["first", "first", "other"]);
  expect(work).toHaveBeenCalledTimes(1);

  const broken = flight.run("a", async () => {
    throw new Error("offline");
  });
  await expect(broken).rejects.toThrow("offline");
  // The failure removed the key as well, so this work really runs.
  expect(await flight.run("a", async () => "again")).toBe("again");
});

test("a forgotten run is shared with nobody, and its end changes nothing", async () => {
  const flight = new SingleFlight<string>();
  let end = (_: string) => {};
  const old = flight.run("a", () => new Promise((resolve) => (end = resolve)));
  flight.forget();
  const started = flight.run("a", () => new Promise(() => {}));
  // The old run finds another promise under "a" when it ends, and leaves it there; deleting it
  // would let the third call start.
  end("old");
  expect(await old).toBe("old");
  expect(flight.run("a", async () => "third")).toBe(started);
});
