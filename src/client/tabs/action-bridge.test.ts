/*
 * Lets several bridges talk over real broadcast channels of one name, each in the part of a tab,
 * and checks where a call runs and how it ends. The tests start bridges as master or slave, call
 * through a slave, and then change roles to see whether a waiting call is run, refused or given
 * up. The list of channels and the answer to whether a master still holds its role are shared by
 * the bridges and set anew before each test.
 */
import { create } from "@bufbuild/protobuf";
import { DomainErrorSchema } from "@proto/ulmera/v1/domain/err_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { OperationTelemetry } from "@/telemetry/operations";
import { TabRole } from "@/wire/phases";
import { UlmeraError } from "@/wire/ulmera-error";
import { ActionBridge } from "./action-bridge";

let channels: BroadcastChannel[];
let isStillMaster: boolean;
beforeEach(() => {
  channels = [];
  isStillMaster = true;
});
// All tests use the same channel name, so one left open could still hear the next test's messages.
// Real timers come back here even if a test failed halfway.
afterEach(() => {
  for (const channel of channels) channel.close();
  vi.useRealTimers();
});

/**
 * Each bridge needs a channel object of its own, as a broadcast never reaches the object that
 * posted it. The role is looked up at each question, so a test can change it midway.
 */
function openBridge(tabId: string): ActionBridge {
  const channel = new BroadcastChannel("actions");
  channels.push(channel);
  return new ActionBridge(channel, tabId, new OperationTelemetry(), async () => isStillMaster);
}

const domain = create(DomainErrorSchema, {
  detail: { case: "rateLimit", value: { retryAfterSeconds: 9 } },
});
/**
 * A zone with one method for each outcome: titleOf works only if it is called on the zone itself,
 * two reject, and open answers with a function, which can't be copied.
 */
const chats = {
  titles: ["Hikes"],
  titleOf(index: number) {
    return this.titles[index];
  },
  create: () => Promise.reject(new UlmeraError(8, "too many chats", domain, new Error("busy"))),
  leave: () => Promise.reject(new TypeError("no chat")),
  open: () => () => {},
};

function openPair() {
  const [master, other] = [openBridge("1"), openBridge("2")];
  master.start(TabRole.Master, { chats });
  other.start(TabRole.Slave, { chats });
  return { master, other };
}

// Both answers are broadcast to both callers, whose requests are "2:1" and "3:1"; each takes its
// own by that id. Index 1 is past the only title, so undefined has to survive the journey.
test("a call runs in the master alone, and its answer finds the caller", async () => {
  const { other } = openPair();
  const third = openBridge("3");
  third.start(TabRole.Slave, { chats });
  const calls = [other.invoke("chats", "titleOf", [0]), third.invoke("chats", "titleOf", [1])];
  expect(await Promise.all(calls)).toEqual(["Hikes", undefined]);
});

test("an error arrives as it was thrown, and isn't reported twice", async () => {
  const { other } = openPair();
  const failureOf = (method: string) =>
    other.invoke("chats", method, []).then(
      () => null,
      (error: Error) => error,
    );
  const refused = await failureOf("create");
  expect(refused).toBeInstanceOf(UlmeraError);
  expect(refused).toMatchObject({ code: 8, retryAfterSeconds: 9, remoteTelemetry: true });
  expect(refused?.cause).toMatchObject({ message: "busy" });
  expect(await failureOf("leave")).toMatchObject({ name: "TypeError", message: "no chat" });
});

// These fail in different places: the method is looked up in the master, the argument stops the
// caller's own post, and the answer stops the master's post, whose error is then sent back
// instead.
test.each([
  { why: "the zone has no such method", method: "sell", args: [], says: "unknown verb chats.sell" },
  { why: "an argument can't be copied", method: "titleOf", args: [() => {}], says: "clone" },
  { why: "the answer can't be copied", method: "open", args: [], says: "clone" },
])("a call fails at once when $why", async ({ method, args, says }) => {
  const { other } = openPair();
  await expect(other.invoke("chats", method, args)).rejects.toThrow(says);
});

// The waiting request may be posted more than once under the same id, by the restart and on
// hearing the new master, yet it has to run once. The second call is run by its own tab on
// becoming master.
test("a call that no master has begun is for the next one, in whatever tab", async () => {
  const [next, other] = [openBridge("1"), openBridge("2")];
  other.start(TabRole.Slave, { chats });
  const add = vi.fn(() => "added");
  const call = other.invoke("chats", "add", ["Hikes"]);
  next.start(TabRole.Master, { chats: { add } });
  other.start(TabRole.Slave, { chats });
  expect(await call).toBe("added");
  next.stop();
  const ownCall = other.invoke("chats", "add", ["Garden"]);
  other.start(TabRole.Master, { chats: { add } });
  expect(await ownCall).toBe("added");
  expect(add.mock.calls).toEqual([["Hikes"], ["Garden"]]);
});

test.each([
  ["this tab", "other"],
  ["a third tab", "third"],
] as const)("a call whose master is gone fails once %s is the next one", async (_, next) => {
  const { master, other } = openPair();
  const bridges = { other, third: openBridge("3") };
  const add = vi.fn(() => new Promise(() => {}));
  master.start(TabRole.Master, { chats: { add } });
  const call = expect(other.invoke("chats", "add", [])).rejects.toMatchObject({ code: 1 });
  await vi.waitFor(() => expect(add).toHaveBeenCalled());
  // Gives the word that the call is taken time to reach the caller. Without it the call would
  // count as not begun and be offered to the next master. This tab fails it in its own start, a
  // third one by announcing itself.
  await new Promise((resolve) => setTimeout(resolve, 20));
  bridges[next].start(TabRole.Master, { chats });
  await call;
});

test("a call that nobody answers fails in the end", async () => {
  // Has to come before the call, whose timer would otherwise be a real one of 30 seconds.
  vi.useFakeTimers();
  const lonely = openBridge("1");
  lonely.start(TabRole.Slave, {});
  const late = expect(lonely.invoke("chats", "titleOf", [0])).rejects.toMatchObject({ code: 4 });
  await vi.advanceTimersByTimeAsync(30_000);
  await late;
});

test("a call that lay before a tab that hung is for the next master alone", async () => {
  const { master, other } = openPair();
  const [late, add] = [vi.fn(), vi.fn(() => "added")];
  master.start(TabRole.Master, { chats: { add: late } });
  isStillMaster = false;
  const call = other.invoke("chats", "add", ["Hikes"]);
  // The old master must hear the call while it is no longer master, and drop it without a word.
  // Were the answer turned back earlier, it could still run it.
  await new Promise((resolve) => setTimeout(resolve, 50));
  isStillMaster = true;
  other.start(TabRole.Master, { chats: { add } });
  expect(await call).toBe("added");
  expect(late).not.toHaveBeenCalled();
});
