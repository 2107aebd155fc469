/*
 * Drives the three intent queues with fake timers against in-memory storage and a service played
 * by `take`. A test steers that service through `held` and `failures` and reads what arrived from
 * `taken`; this state is renewed before each test. `open` makes a new world over the same storage,
 * so `stop` followed by `open` acts as a page reload.
 */
import { create } from "@bufbuild/protobuf";
import { DomainErrorSchema } from "@proto/ulmera/v1/domain/err_pb";
import { DraftSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { OperationTelemetry } from "@/telemetry/operations";
import { coreLogger, LogLevel } from "@/wire/core-logger";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import { MemoryStorage } from "../cache/storage";
import { messageKey } from "../world/message-key";
import { World } from "../world/world";
import { createIntents, type Intents } from "./intents";

const refusal = (scope: "notFound" | "rateLimit") =>
  new UlmeraError(
    StatusCode.Unknown,
    "no",
    create(DomainErrorSchema, { detail: { case: scope, value: {} } }),
  );

let storage: MemoryStorage;
let intents: Intents;
/** What the service got, in its order. */
let taken: string[];
let failures: unknown[];
/** Answers are given by hand while this is a list. */
let held: (() => void)[] | null;

/**
 * A held call waits before it looks at `failures`, so failures are used up in the order of the
 * answers, one for each call.
 */
async function take(what: string): Promise<void> {
  if (held) await new Promise<void>((resolve) => held?.push(resolve));
  const failure = failures.shift();
  if (failure) throw failure;
  taken.push(what);
}
const open = () =>
  createIntents(
    new World(),
    storage,
    {
      sendMarkRead: (timelineId, msgId) => take(`read ${timelineId} ${msgId}`),
      sendDraft: (timelineId, { text }) => take(`draft ${timelineId} ${text?.text}`),
      sendSetReactions: (timelineId, msgId, emojis) => take(`${timelineId} ${msgId} ${emojis}`),
    },
    new OperationTelemetry(),
  );
const stop = () => {
  for (const queue of Object.values(intents)) queue.stop();
};
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

beforeEach(() => {
  vi.useFakeTimers();
  coreLogger.setLevel(LogLevel.Off);
  [taken, failures, held, storage] = [[], [], null, new MemoryStorage()];
  intents = open();
});
afterEach(() => {
  stop();
  coreLogger.setLevel(LogLevel.Warn);
  vi.useRealTimers();
});

test("of many changes the service gets the one on its way and the last", async () => {
  held = [];
  const { reactionIntents, reads } = intents;
  // The first emoji is on its way before the others are set; 🔥 is replaced by 🎉 while it waits, so
  // it is never sent.
  for (const emoji of ["👍", "🔥", "🎉"]) reactionIntents.set(messageKey("a:b", 7n), [emoji]);
  reads.set("a", 1n);
  await pass(0);
  expect(held).toHaveLength(2);
  const answers = held;
  // The request for 🎉 that follows must not be held, so the list is put away before the answers
  // are given.
  held = null;
  for (const answer of answers) answer();
  await pass(0);
  expect(taken).toEqual(["a:b 7 👍", "read a 1", "a:b 7 🎉"]);
  expect(await storage.table("reactionIntents").getAll()).toEqual({});
});

test.each([
  ["a lost line", new UlmeraError(StatusCode.Unavailable, ""), true],
  ["an old token", new UlmeraError(StatusCode.Unauthenticated, ""), true],
  ["too many at once", refusal("rateLimit"), true],
  ["a refusal", refusal("notFound"), false],
])("after %s the value is kept: %s %s", async (_, error, isKept) => {
  // Only the first try fails: a kept value is still stored after it and has to arrive within 800
  // ms, while a refused one is deleted and not tried again.
  failures = [error];
  intents.reads.set("a", 1n);
  await pass(0);
  expect(Object.keys(await storage.table("readIntents").getAll())).toHaveLength(isKept ? 1 : 0);
  await pass(800);
  expect(taken).toEqual(isKept ? ["read a 1"] : []);
});

test("a reload delivers what is left, and a read mark never goes back before it is delivered", async () => {
  failures = Array(3).fill(new Error("offline"));
  intents.reads.set("a", 5n);
  intents.reads.setMax("a", 3n);
  intents.draftIntents.set("b", create(DraftSchema, { text: { text: "later" } }));
  await pass(0);
  stop();
  failures = [];
  // `restore` has to drop a record it can't decode: it is neither sent nor left in the table.
  await storage.table("readIntents").set("broken", Uint8Array.of(1));
  intents = open();
  for (const queue of Object.values(intents)) await queue.restore();
  await pass(0);
  expect(taken).toEqual(["read a 5", "draft b later"]);
  expect(await storage.table("readIntents").getAll()).toEqual({});
  // The 5 is delivered, so the queue holds nothing to compare with and the lower 3 goes out.
  intents.reads.setMax("a", 3n);
  await pass(0);
  expect(taken).toContain("read a 3");
});
