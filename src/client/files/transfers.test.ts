// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import { PendingState } from "@/wire/phases";
import { mirrorUploadsToTransfers } from "./mirror-uploads";
import { fakeClient, pendingMessage } from "./testing/fake-client";
import { trackMediaDownload } from "./track-media-download";
import {
  clearFinishedTransfers,
  finishTransfer,
  progressTransfer,
  removeTransfer,
  startTransfer,
  transfers,
} from "./transfers";

// Empties the table in memory alone: the stored history stays until something writes it again.
beforeEach(() => transfers.clear());

const save = { kind: "save", name: "a.pdf", received: 0, total: 10 } as const;

/** Every transfer as "state received/total". */
const listed = () =>
  Object.fromEntries(
    [...transfers.entries()].map(([key, { state, received, total }]) => [
      key,
      `${state} ${received}/${total}`,
    ]),
  );

/** What the list holds after a reload. */
async function reloaded() {
  // Without the reset, the import would give back the module that is already loaded. The new copy
  // reads its table from localStorage, while the `transfers` imported above keeps its content.
  vi.resetModules();
  return [...(await import("./transfers")).transfers.keys()];
}

test("a reload brings the 50 newest finished transfers back, and no running one", async () => {
  // Only the clock is faked, so each transfer can get a start time of its own and the order by age
  // is certain.
  vi.useFakeTimers({ toFake: ["Date"] });
  for (let index = 0; index < 60; index++) {
    vi.setSystemTime(index);
    startTransfer(`${index}:save`, save);
    // Failed transfers belong to the history as much as completed ones.
    finishTransfer(`${index}:save`, index % 2 ? "done" : "error");
  }
  vi.useRealTimers();
  // It starts later than all the others, so only its active state can keep it out of the history.
  startTransfer("running:save", save);
  // This leaves 59 finished transfers, 0 to 58. The newest 50 of them are 58 down to 9.
  removeTransfer("59:save");
  const kept = await reloaded();
  expect([kept.length, kept[0], kept.at(-1)]).toEqual([50, "58:save", "9:save"]);
  // Also drops the nine finished ones that were beyond the history's limit but still in this
  // table.
  clearFinishedTransfers();
  expect([...transfers.keys()]).toEqual(["running:save"]);
  expect(await reloaded()).toEqual([]);
  // Three kinds of damage: JSON of the wrong shape, text that is no JSON, and an entry that is no
  // record. Each has to give an empty list instead of an error.
  for (const broken of ["[1]", "{", '{"a:save":null}']) {
    localStorage.setItem("ulmera:downloads-history", broken);
    expect(await reloaded()).toEqual([]);
  }
});

test("the list follows what other tabs finish and remove", () => {
  for (const key of ["here", "both", "removed"]) startTransfer(key, save);
  // Once finished, it stays in the list only as long as the stored history has it too.
  finishTransfer("removed", "done");
  const other = { ...save, state: "done", startedAtMs: 1 };
  localStorage.setItem("ulmera:downloads-history", JSON.stringify({ both: other, there: other }));
  // A browser sends this event only to the other tabs, so the test plays the other tab and sends
  // it itself.
  window.dispatchEvent(new StorageEvent("storage", { key: "ulmera:downloads-history" }));
  // "removed" is gone because the new history lacks it, and "there" has come from it. "both" is
  // still running here, so this tab's own entry wins over the stored one.
  expect(listed()).toEqual({ here: "active 0/10", both: "active 0/10", there: "done 0/10" });
});

test("what is finished stays as it ended", () => {
  startTransfer("a:save", save);
  // The total of 0 must not replace the known 10.
  progressTransfer("a:save", 5, 0);
  expect(listed()).toEqual({ "a:save": "active 5/10" });
  finishTransfer("a:save", "canceled");
  // A late report finds the transfer canceled and changes nothing: it stays at 5, not 9.
  progressTransfer("a:save", 9, 10);
  // Finishing a key that isn't in the list must not create an entry.
  finishTransfer("unknown:save", "done");
  expect(listed()).toEqual({ "a:save": "canceled 5/10" });
});

test("only downloads that are known to be large are listed", () => {
  const MiB = 1024 * 1024;
  // Unknown, below the limit, exactly at it, and above it: the last two are listed.
  for (const size of [0, 4 * MiB, 5 * MiB, 6 * MiB]) {
    const tracker = trackMediaDownload(String(size), "film.mp4", size, {});
    tracker.progress(MiB);
    if (size === 6 * MiB) tracker.fail();
    else tracker.done();
  }
  // `done` raises the received bytes to the total, while `fail` leaves the 1 MiB that had arrived.
  expect(listed()).toEqual({
    [`${5 * MiB}:download`]: `done ${5 * MiB}/${5 * MiB}`,
    [`${6 * MiB}:download`]: `error ${MiB}/${6 * MiB}`,
  });
});

test("uploads end as their message does: sent, cancelled or refused", () => {
  const client = fakeClient();
  const { pendingMessages } = client.stores;
  const setProgress = (id: string, progress: number[], state?: PendingState) =>
    pendingMessages.setKey(
      id,
      pendingMessage(
        id,
        progress.map((each) => ({ progress: each })),
        state,
      ),
    );
  setProgress("sent", [0, 0]);
  const detach = mirrorUploadsToTransfers(client);
  // Each attachment has 100 bytes, so 0.456 of it shows as 46.
  setProgress("sent", [1, 0.456]);
  expect(listed()).toEqual({ "sent:0:upload": "active 100/100", "sent:1:upload": "active 46/100" });
  // Full progress before the message leaves the table is what tells a sent one from a cancelled
  // one, which stops at 0.5.
  setProgress("sent", [1, 1]);
  setProgress("cancelled", [0.5]);
  setProgress("refused", [1]);
  setProgress("refused", [1], PendingState.Rejected);
  setProgress("again", [1], PendingState.Rejected);
  // A rejected message that is pending again still shows its error; only its removal with full
  // progress turns that into "done".
  setProgress("again", [1]);
  expect(transfers.get("again:0:upload")?.state).toBe("error");
  for (const id of ["sent", "cancelled", "refused", "again"]) pendingMessages.delKey(id);
  expect(listed()).toEqual({
    "sent:0:upload": "done 100/100",
    "sent:1:upload": "done 100/100",
    "cancelled:0:upload": "canceled 50/100",
    "refused:0:upload": "error 100/100",
    "again:0:upload": "done 100/100",
  });
  // Still uploading when the mirroring stops, so it has to end as canceled rather than stay active
  // forever.
  setProgress("left", [0.2]);
  detach();
  expect(transfers.get("left:0:upload")?.state).toBe("canceled");
});

test("an upload outlives a fresh copy of another tab's messages", async () => {
  const client = fakeClient();
  const { pendingMessages } = client.stores;
  mirrorUploadsToTransfers(client);
  const message = pendingMessage("m", [{ progress: 0.5 }]);
  pendingMessages.setKey("m", message);
  // The message is away only within one synchronous step, as when a tab takes over a fresh copy of
  // the table. That must not count as a cancellation.
  pendingMessages.clear();
  pendingMessages.hydrate([["m", message]]);
  // Gives work queued as a microtask its turn, so that a wrong cancellation would show here.
  await Promise.resolve();
  expect(listed()).toEqual({ "m:0:upload": "active 50/100" });
  // This time nothing puts the message back before the microtasks run, so the upload is canceled.
  pendingMessages.clear();
  await Promise.resolve();
  expect(listed()).toEqual({ "m:0:upload": "canceled 50/100" });
});
