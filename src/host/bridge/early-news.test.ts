/*
 * Plays links through an event emitter to check when they are kept and who is told.
 */
import { EventEmitter } from "node:events";
import { expect, test } from "vitest";
import { keepEarlyNews } from "./early-news";

test("a link waits for whoever listens first, and a newer one takes its place", () => {
  const host = new EventEmitter();
  // With room for one, "b" pushes out "a".
  const follow = keepEarlyNews((listener) => host.on("deep-link", listener), 1);
  const told: string[] = [];
  for (const link of ["ulmera://a", "ulmera://b"]) host.emit("deep-link", {}, link);
  const end = follow((link) => told.push(`first ${link}`));
  host.emit("deep-link", {}, "ulmera://heard");
  // Gets nothing: "heard" came while the first was following. It ends at once, so "c" finds
  // nobody.
  follow((link) => told.push(`second ${link}`))();
  end();
  host.emit("deep-link", {}, "ulmera://c");
  follow((link) => told.push(`third ${link}`));
  expect(told).toEqual(["first ulmera://b", "third ulmera://c"]);
});
