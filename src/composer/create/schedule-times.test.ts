/*
 * Checks that the evening preset is gone at 20:00:00 sharp, not a second earlier.
 */
import { expect, test } from "vitest";
import { schedulePresets } from "./schedule-times";

const clock = (ms: number) => new Date(ms).toTimeString().slice(0, 8);
/**
 * Without a zone this is local time, as is what `clock` prints.
 */
const today = (time: string) => new Date(`2027-03-09T${time}`).getTime();

test("the evening is offered until it has come", () => {
  const offered = (now: string) => schedulePresets(today(now)).map(({ time }) => clock(time));
  expect(offered("19:59:59")).toEqual(["21:00:00", "20:00:00", "09:00:00"]);
  expect(offered("20:00:00")).toEqual(["21:00:00", "09:00:00"]);
});
