import { rmSync } from "node:fs";
import { afterEach, expect, test, vi } from "vitest";
import { SessionGuard } from "./data/session-guard";
import { watchQuit } from "./quit";
import { fakeHost } from "./testing/fake-host";

afterEach(() => void vi.useRealTimers());

test("a quit waits for telemetry, but not for ever, and an installer doesn't wait at all", () => {
  vi.useFakeTimers();
  const { host, app } = fakeHost();
  host.telemetry.shutdown = () => new Promise(() => {});
  const guard = new SessionGuard(`${host.userData}/guard.json`);
  const end = vi.spyOn(guard, "endSessionGuard");
  watchQuit(host, guard);
  const preventDefault = vi.fn();
  const finish = () => app.emit("will-quit", { preventDefault });

  finish();
  finish();
  vi.advanceTimersByTime(2999);
  expect([preventDefault.mock.calls.length, app.quit.mock.calls.length]).toEqual([2, 0]);
  expect(end).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(app.quit).toHaveBeenCalledTimes(1);
  finish();
  expect(preventDefault).toHaveBeenCalledTimes(2);
  expect(end).toHaveBeenCalledTimes(1);

  // The next version runs already, and has marked its own start.
  const other = fakeHost();
  watchQuit(other.host, guard);
  other.host.installingUpdate = true;
  other.app.hasSingleInstanceLock.mockReturnValue(false);
  other.app.emit("will-quit", { preventDefault });
  expect(preventDefault).toHaveBeenCalledTimes(2);
  expect(end).toHaveBeenCalledTimes(1);
  for (const { userData } of [host, other.host]) rmSync(userData, { recursive: true });
});
