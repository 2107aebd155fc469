/*
 * Runs the crash guard on a fake clock and a real temporary folder. A new guard on the same path
 * stands for a new start of the program, since the file is all they share.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { SessionGuard } from "./session-guard";

const minute = 60_000;
let folder: string;
let path: string;
beforeEach(() => {
  vi.useFakeTimers({ now: 100 * minute });
  folder = mkdtempSync(join(tmpdir(), "ulmera-guard-"));
  // The parent folder is missing, so the first write has to create it.
  path = join(folder, "not there yet", "guard.json");
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(folder, { recursive: true });
});
const stored = () => JSON.parse(readFileSync(path, "utf8"));

test("three bad ends within an hour are a loop, whatever ended", () => {
  const onUncleanExit = vi.fn();
  expect(new SessionGuard(path).beginSessionGuard(onUncleanExit)).toBe(false);
  expect(onUncleanExit).not.toHaveBeenCalled();
  // Killed twice: nobody ended the run.
  vi.advanceTimersByTime(minute);
  // The run before never ended, so its dirty mark counts as one crash.
  expect(new SessionGuard(path).beginSessionGuard(onUncleanExit)).toBe(false);
  const last = new SessionGuard(path);
  expect(last.beginSessionGuard(onUncleanExit)).toBe(false);
  expect(onUncleanExit.mock.calls).toEqual([[1], [2]]);
  // Two unclean ends plus this crash make three, the threshold.
  expect(last.recordRendererCrash()).toBe(true);
  last.resetSessionGuard();
  expect(stored()).toEqual({ dirty: true, crashes: [] });
});

test("a clean end is no crash, and crashes count for an hour", () => {
  const guard = new SessionGuard(path);
  guard.beginSessionGuard();
  guard.recordRendererCrash();
  guard.endSessionGuard();
  expect(stored()).toEqual({ dirty: false, crashes: [100 * minute] });
  vi.advanceTimersByTime(60 * minute);
  guard.beginSessionGuard();
  // The crash is exactly 60 minutes old and still counts.
  expect(stored().crashes).toHaveLength(1);
  vi.advanceTimersByTime(1);
  guard.beginSessionGuard();
  // One millisecond later it is dropped; the single entry is the unclean end just noticed.
  expect(stored().crashes).toEqual([160 * minute + 1]);
});

test("a broken file counts as a clean end", () => {
  const guard = new SessionGuard(join(folder, "guard.json"));
  // Unparsable text, fields of the wrong type, and a list without a single number.
  for (const text of ["{", '{"dirty":1,"crashes":5}', '{"dirty":false,"crashes":["a",null]}']) {
    writeFileSync(join(folder, "guard.json"), text);
    expect(guard.beginSessionGuard()).toBe(false);
    expect(JSON.parse(readFileSync(join(folder, "guard.json"), "utf8")).crashes).toEqual([]);
  }
});
