// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { setCallSession } from "@/derived/calls/call-session";
import { makeCallSession } from "@/shell/testing/test-client";
import { startWakeLock } from "./wake-lock";

/** A browser that takes its time to grant a lock. */
const locks: FakeLock[] = [];
/**
 * Offers what the code under test uses of a lock: a release that also fires the event. The flag is
 * there for the test to count.
 */
class FakeLock extends EventTarget {
  isHeld = true;
  async release() {
    this.isHeld = false;
    this.dispatchEvent(new Event("release"));
  }
}
const request = vi.fn(async () => {
  // The delay leaves 10 ms in which another change can arrive before the lock is granted; settle
  // waits 30 ms, longer than one request takes.
  await new Promise((resolve) => setTimeout(resolve, 10));
  const lock = new FakeLock();
  locks.push(lock);
  return lock;
});
const settle = () => new Promise((resolve) => setTimeout(resolve, 30));
const held = () => locks.filter(({ isHeld }) => isHeld).length;
const setInCall = (isInCall: boolean) => setCallSession(isInCall ? makeCallSession() : null);

test("the screen stays on during a call, with one lock, and never after it", async () => {
  // Must come before the start, which does nothing when the navigator has no wakeLock.
  vi.stubGlobal("navigator", { wakeLock: { request } });
  startWakeLock();
  setInCall(true);
  // A second change while the request is under way is only noted. The look after the grant finds
  // the lock there, so one lock is made, not two.
  document.dispatchEvent(new Event("visibilitychange"));
  await settle();
  expect([held(), locks.length]).toEqual([1, 1]);
  // The browser takes the lock of a hidden page.
  await locks[0]?.release();
  document.dispatchEvent(new Event("visibilitychange"));
  await settle();
  // One is held, but two were made: the first was lost with the hidden page.
  expect([held(), locks.length]).toEqual([1, 2]);
  setInCall(false);
  await settle();
  expect(held()).toBe(0);
  setInCall(true);
  // The call can end before its lock is granted; the lock that still arrives must then be given
  // back.
  setInCall(false);
  await settle();
  await settle();
  expect(held()).toBe(0);
});
