/*
 * Holds work open by hand to see what OneByOne begins meanwhile and still counts.
 */
import { expect, test } from "vitest";
import { OneByOne } from "./one-by-one";

const turn = () => new Promise((resolve) => setTimeout(resolve));

test("work of a key waits for the one before, whose failure is only its own", async () => {
  const order = new OneByOne();
  const begun: string[] = [];
  let fail = () => {};
  const first = order.run(() => {
    begun.push("first");
    return new Promise<void>((_, reject) => (fail = () => reject(new Error("offline"))));
  }, "a");
  const second = order.run(async () => begun.push("second"), "a");
  expect(await order.run(async () => "beside", "b")).toBe("beside");
  await turn();
  expect(begun).toEqual(["first"]);
  expect(order.size).toBe(1);

  // By now the first work has begun and put its reject into fail; earlier this call would do
  // nothing.
  fail();
  await expect(first).rejects.toThrow("offline");
  // push answers with the new length, so 2 means it began second.
  expect(await second).toBe(2);
  await turn();
  expect(order.size).toBe(0);
});

test("once ended it begins nothing more, and whoever waits hears so", async () => {
  const order = new OneByOne();
  const begun: string[] = [];
  const running = order.run(async () => begun.push("running"));
  await running;
  // Work begins in a later microtask even when nothing runs, so end() still comes first.
  const waiting = order.run(async () => begun.push("waiting"));
  order.end();
  await expect(waiting).rejects.toThrow();
  await expect(order.run(async () => begun.push("late"))).rejects.toThrow();
  expect(begun).toEqual(["running"]);
});
