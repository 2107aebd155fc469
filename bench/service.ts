/*
 * Runs searches and one state request against a service in this same process, so its work holds up
 * the very event loop that longestWait() watches. Each search is measured twice, once for its own
 * duration and once for the longest gap it leaves to others. Last comes the packed size of a state
 * against its plain size.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { SyncService } from "@proto/ulmera/v1/events/service_pb";
import { methodPath } from "@/wire/frames";
import { packed } from "../service/rpc/packing";
import { startTestService } from "../service/testing";
import { fillAccount } from "./large-account";
import { measure } from "./measure";

/* How long one person's request keeps all others waiting, in a service with many messages. */

const CHATS = 1000;
const MESSAGES = 300;

const service = await startTestService();
const anna = await service.createUser({ name: "Anna", handle: "anna" });
fillAccount(service, anna, { chats: CHATS, messages: MESSAGES });

/** The longest time in which nobody else was served while the work went on. */
async function longestWait(work: () => Promise<unknown>): Promise<number> {
  let isDone = false;
  // Read before work() is called, so that a stretch it runs before its first await counts too.
  let last = performance.now();
  const end = work().finally(() => {
    isDone = true;
  });
  let longest = 0;
  while (!isDone) {
    // One pass of the event loop. Passes at 0, 2, 45 and 47 ms leave gaps of 2, 43 and 2, so the
    // answer is 43. The pass that is awaited when the work ends is still measured.
    await nextTurn();
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
  }
  await end;
  return longest;
}

const search = (query: string) => service.as(anna).timeline.searchMessages({ query });
for (const [words, query] of [
  ["a word that nobody wrote", "nowhere"],
  ["two letters that nobody wrote", "zq"],
  ["a word of every message", "happened"],
] as const) {
  await measure(`search in 300,000 messages: ${words}`, "ms", async () => {
    const start = performance.now();
    await search(query);
    return performance.now() - start;
  });
  await measure("  and so long others wait", "ms", () => longestWait(() => search(query)));
}

const { getUserState } = SyncService.method;
const caller = { userId: anna.id, sessionId: anna.sessionId, kind: "user" } as const;
const state = await service.inside.methods.call(
  methodPath(getUserState),
  new Uint8Array(),
  caller,
  "",
);
await measure("state of 1,000 chats, packed, of its size", "%", () => {
  const steps = packed(state);
  for (let step = steps.next(); ; step = steps.next()) {
    // What the steps yield is skipped and the bytes they return at the end count: 250 bytes for a
    // state of 1000 give 25.
    if (step.done) return (100 * step.value.length) / state.length;
  }
});
await service.stop();
process.exit();
