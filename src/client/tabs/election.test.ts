/*
 * Checks which of several tabs becomes master as they open, close, freeze, hang or run different
 * builds. The tabs of a test live in one process: those that elect by locks share one fake lock
 * manager, and the last test passes none, which leaves the election to messages. Most expectations
 * after a change poll or wait, because locks and messages arrive asynchronously.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { TabRole } from "@/wire/phases";
import { TabCoordinator, type TabCoordinatorOptions } from "./tab-coordinator";
import { FakeLocks } from "./testing/fake-locks";

const { Master, Slave } = TabRole;

let locks: FakeLocks;
let tabs: TabCoordinator[];
beforeEach(() => {
  locks = new FakeLocks();
  tabs = [];
});
// Some tests have already disposed of a tab by now, so dispose has to bear a second call.
afterEach(() => {
  for (const tab of tabs) tab.dispose();
});

type TabOptions = Pick<TabCoordinatorOptions, "build" | "page"> & { learn?(): Promise<void> };

/**
 * Resolves once the role is decided, so a test can read it without polling. A learn that never
 * ends would hang here unless the lock comes first.
 */
async function openTab(tabId: string, { build = 1, page, learn }: TabOptions = {}) {
  const tab = new TabCoordinator({ tabId, build, page, locks: locks.of(tabId) });
  tabs.push(tab);
  tab.start(learn);
  await tab.settled();
  return tab;
}

const rolesOf = (...of: TabCoordinator[]) => of.map((tab) => tab.getRole());

test("the first tab is master, and the next one in the queue when it is gone", async () => {
  // Each await finishes before the next tab opens, which fixes the queue as 1, 2, 3.
  const [first, second, third] = [await openTab("1"), await openTab("2"), await openTab("3")];
  expect(rolesOf(first, second, third)).toEqual([Master, Slave, Slave]);
  first.dispose();
  await vi.waitFor(() => expect(rolesOf(second, third)).toEqual([Master, Slave]));
  locks.kill("2");
  await vi.waitFor(() => expect(third.isMaster()).toBe(true));
});

test("tabs that start at once agree on one master", async () => {
  // All four start before any has settled. Which one wins is left open; only the number of masters
  // counts.
  const opened = await Promise.all(["1", "2", "3", "4"].map((id) => openTab(id)));
  expect(rolesOf(...opened).filter((role) => role === Master)).toHaveLength(1);
});

test("a newer build takes over, and the older tab queues behind it", async () => {
  const old = await openTab("old", { build: 1 });
  const superseded = vi.fn();
  old.onSuperseded(superseded);
  const newer = await openTab("newer", { build: 2 });
  await vi.waitFor(() => expect(rolesOf(old, newer)).toEqual([Slave, Master]));
  // Exactly one call is expected, although the old tab can learn of build 2 both from a message
  // and from the names of held locks.
  await vi.waitFor(() => expect(superseded.mock.calls).toEqual([[2]]));
  newer.dispose();
  await vi.waitFor(() => expect(old.isMaster()).toBe(true));
});

test("one of several newer tabs takes over, when it knows what the older one can tell", async () => {
  const old = await openTab("old");
  const rolesThen: TabRole[] = [];
  // Notes the old tab's role when the learning ends: it must still be master then, since the lock
  // may be stolen only afterwards.
  const learn = async () => {
    await new Promise((resolve) => setTimeout(resolve, 10));
    rolesThen.push(old.getRole());
  };
  const newer = [openTab("2", { build: 2, learn }), openTab("3", { build: 2, learn })];
  const roles = rolesOf(...(await Promise.all(newer)));
  // Only the first entry is certain. When the second tab has learned, the quicker one may already
  // hold the lock; the slower one then finds build 2 in charge and stays slave.
  expect(rolesThen[0]).toBe(Master);
  expect(roles.sort()).toEqual([Master, Slave]);
});

test("a newer build learns nothing more from a tab that is gone", async () => {
  const old = await openTab("old");
  const learn = () => {
    old.dispose();
    // This promise never resolves. The tab gets on only because the wait for learning races with
    // its place in the queue, and the disposal frees the lock.
    return new Promise<void>(() => {});
  };
  const newer = await openTab("newer", { build: 2, learn });
  expect(newer.isMaster()).toBe(true);
});

test("an older build learns at once that it is superseded", async () => {
  // Builds 10 and 9 show that builds compare as numbers: as text, "9" would come after "10".
  const newer = await openTab("newer", { build: 10 });
  const old = await openTab("old", { build: 9 });
  const superseded = vi.fn();
  old.onSuperseded(superseded);
  // No waiting here: a listener that is added late must be called at once with the build already
  // noticed.
  expect(superseded.mock.calls).toEqual([[10]]);
  expect(rolesOf(newer, old)).toEqual([Master, Slave]);
});

test("a frozen page gives way, and queues again when it wakes", async () => {
  const page = new EventTarget();
  const first = await openTab("1", { page });
  const second = await openTab("2");
  page.dispatchEvent(new Event("freeze"));
  // The role changes within the freeze event itself, as a frozen page would get no later turn to
  // do it.
  expect(first.getRole()).toBe(Slave);
  await vi.waitFor(() => expect(second.isMaster()).toBe(true));
  page.dispatchEvent(new Event("resume"));
  second.dispose();
  await vi.waitFor(() => expect(first.isMaster()).toBe(true));
});

test("a master that is stuck loses its role to a tab that is looked at", async () => {
  // Only intervals are faked. Timeouts stay real, so the helper below can truly wait for messages
  // to be delivered.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  const first = await openTab("1");
  const hidden = Object.assign(new EventTarget(), { visibilityState: "hidden" as const });
  const [second, third] = [await openTab("2", { page: hidden }), await openTab("3")];
  // Neither the master nor a tab that nobody sees has anything to ask.
  expect(vi.getTimerCount()).toBe(1);
  const heartbeats = async (count: number) => {
    for (let beat = 0; beat < count; beat++) {
      vi.advanceTimersByTime(400);
      await new Promise((resolve) => setTimeout(resolve, 10));
    }
  };
  await heartbeats(8);
  expect(rolesOf(first, second, third)).toEqual([Master, Slave, Slave]);
  // Silencing every channel looks to a waiting tab like a master that hangs: its questions get no
  // answer. The second tab is ahead in the queue, but being hidden it doesn't ask, so the third
  // one steals the lock.
  const stuck = vi.spyOn(BroadcastChannel.prototype, "postMessage").mockReturnValue();
  await heartbeats(5);
  stuck.mockRestore();
  expect(rolesOf(first, second, third)).toEqual([Slave, Slave, Master]);
  // This asks the lock manager who holds the lock, rather than trusting the role a tab remembers.
  const answers = [first, second, third].map((tab) => tab.isStillMaster());
  expect(await Promise.all(answers)).toEqual([false, false, true]);
  vi.useRealTimers();
});

test("without a list of held locks a tab waits for its turn", async () => {
  const first = await openTab("1");
  // With the query failing, the master's build counts as infinite, so no tab thinks itself newer
  // and steals.
  const blind = { ...locks.of("2"), query: () => Promise.reject(new Error("unknown")) };
  const second = new TabCoordinator({ tabId: "2", locks: blind });
  tabs.push(second);
  second.start();
  await second.settled();
  expect(rolesOf(first, second)).toEqual([Master, Slave]);
});

test("without locks the newest build and then the oldest tab is master", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "Date"] });
  const heartbeat = async () => {
    vi.advanceTimersByTime(1500);
    await new Promise((resolve) => setTimeout(resolve, 20));
  };
  const open = (tabId: string, build: number) => {
    const tab = new TabCoordinator({ tabId, build, locks: null });
    tabs.push(tab);
    tab.start();
    return tab;
  };
  // The faked clock stands still between these two, so both start at the same millisecond and the
  // tab id decides: "a" wins although "b" opened first.
  const [b, a] = [open("b", 1), open("a", 1)];
  await heartbeat();
  expect(rolesOf(a, b)).toEqual([Master, Slave]);
  // Makes "c" the youngest tab, so it can win by its build alone.
  vi.advanceTimersByTime(1);
  const newer = open("c", 2);
  await heartbeat();
  expect(rolesOf(a, b, newer)).toEqual([Slave, Slave, Master]);
  newer.dispose();
  await heartbeat();
  expect(rolesOf(a, b)).toEqual([Master, Slave]);
  vi.useRealTimers();
});
