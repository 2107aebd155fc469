import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { LinuxGamesWatcher } from "./linux-games";

let processes: string;
beforeEach(() => {
  vi.useFakeTimers();
  processes = mkdtempSync(join(tmpdir(), "ulmera-proc-"));
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(processes, { recursive: true });
});

function run(pid: number, program: string, ...args: string[]): void {
  mkdirSync(join(processes, String(pid)));
  symlinkSync(program, join(processes, String(pid), "exe"));
  writeFileSync(join(processes, String(pid), "cmdline"), [program, ...args].join("\0"));
  const stat = `${pid} (a) game) S 1 ${"0 ".repeat(17)}2550 0`;
  writeFileSync(join(processes, String(pid), "stat"), stat);
}

test("games are told when they start and stop, but for those that the user hides", () => {
  const watcher = new LinuxGamesWatcher(processes);
  const onChange = vi.fn();
  watcher.setCallback(onChange);
  const executables = [
    { os: "linux", name: "bin/tidewright" },
    { os: "win32", name: "bash" },
  ];
  watcher.updateDetectables(JSON.stringify([{ name: "Tidewright", executables }, { name: 5 }]));
  expect(() => watcher.updateDetectables("{}")).toThrow();
  writeFileSync(join(processes, "stat"), "cpu 1 2\nbtime 1000\n");
  run(1, "/usr/bin/bash");
  run(2, "/opt/Tidewright");
  watcher.start();
  run(3, "/usr/bin/mono", "/games/tidewright");
  vi.advanceTimersByTime(3000);
  expect(watcher.getRunningGames()).toMatchObject([
    { name: "Tidewright", exePath: "/opt/Tidewright", startTime: 1025 },
    { name: "Tidewright", exePath: "/usr/bin/mono" },
  ]);
  watcher.setExclusions(["/usr/bin/mono"]);
  expect(watcher.getRunningGames()).toHaveLength(1);
  rmSync(join(processes, "2"), { recursive: true });
  vi.advanceTimersByTime(3000);
  expect(watcher.getRunningGames()).toEqual([]);
  expect(onChange.mock.calls.map(([, isStarted]) => isStarted)).toEqual([true, true, false, false]);
  watcher.stop();
});
