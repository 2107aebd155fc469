/*
 * Exercises how long an unfinished chat plan counts as unsaved work, using fake timers and the
 * real navigation state. An empty plan never counts, a titled one counts while the panel is open,
 * and closing the panel starts a limited wait.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { hourMs, minuteMs } from "@/lib/durations";
import { hasUnsavedWork } from "@/lib/unsaved-work";
import { setCreatePeerOpen } from "@/shell/navigation/navigation-state";
import { endPlan, keepPlan, type Plan } from "./plan";

const plan: Plan = {
  kind: "group",
  step: "details",
  people: [],
  details: { title: "", handle: "", about: "", avatarFileId: null },
};

let stop: () => void;
beforeEach(() => {
  vi.useFakeTimers();
  stop = hasUnsavedWork.listen(() => {});
  setCreatePeerOpen(true, "group");
});
afterEach(() => {
  endPlan();
  setCreatePeerOpen(false);
  stop();
  vi.useRealTimers();
});

test("the page is renewed under a half-made chat once its user has stayed away", () => {
  keepPlan(plan);
  expect(hasUnsavedWork.get()).toBe(false);
  keepPlan({ ...plan, details: { title: "Pier", handle: "", about: "", avatarFileId: null } });
  vi.advanceTimersByTime(hourMs);
  expect(hasUnsavedWork.get()).toBe(true);
  setCreatePeerOpen(false);
  vi.advanceTimersByTime(20 * minuteMs);
  expect(hasUnsavedWork.get()).toBe(true);
  // 20 + 11 = 31 minutes since the panel closed, just past the 30 that plan.ts allows.
  vi.advanceTimersByTime(11 * minuteMs);
  expect(hasUnsavedWork.get()).toBe(false);
});
