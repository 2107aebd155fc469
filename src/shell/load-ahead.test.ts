/*
 * Checks on fake timers how often four parts load while the line comes and goes, and that a failed
 * load stops the later ones.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { clientAtom } from "@/client/current-client";
import { SyncPhase } from "@/wire/phases";
import { loadAhead } from "./load-ahead";
import { TestClient } from "./testing/test-client";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  clientAtom.set(null);
});

test("parts load ahead only while there is a line, and none after one that failed", async () => {
  const client = new TestClient();
  // Both are needed: loadAhead watches the client it is given, but loadSoon asks the current one
  // before each part.
  clientAtom.set(client.asClient());
  const parts = Array.from({ length: 4 }, () => ({ load: vi.fn(async () => {}) }));
  const loaded = () => parts.map(({ load }) => load.mock.calls.length);
  client.stores.syncPhase.set(SyncPhase.Reconnecting);
  loadAhead(...parts)(client.asClient());
  await vi.advanceTimersByTimeAsync(5000);
  expect(loaded()).toEqual([0, 0, 0, 0]);

  parts[1]?.load.mockImplementationOnce(async () =>
    client.stores.syncPhase.set(SyncPhase.Reconnecting),
  );
  parts[2]?.load.mockRejectedValue(new Error("gone"));
  client.stores.syncPhase.set(SyncPhase.Live);
  await vi.advanceTimersByTimeAsync(5000);
  // The second part drops the line while it loads, so the third and fourth are skipped, not
  // failed.
  expect(loaded()).toEqual([1, 1, 0, 0]);
  for (let i = 0; i < 2; i++) {
    client.stores.syncPhase.set(SyncPhase.Reconnecting);
    await vi.advanceTimersByTimeAsync(0);
    client.stores.syncPhase.set(SyncPhase.Live);
    await vi.advanceTimersByTimeAsync(5000);
  }
  // The first round loads two parts again and fails at the third; the second round adds nothing.
  expect(loaded()).toEqual([2, 2, 1, 0]);
});
