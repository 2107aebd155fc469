import { expect, test } from "vitest";
import { defaultScheduleTime, minuteOptions, schedulePresets } from "./schedule-times";

const clock = (ms: number) => new Date(ms).toTimeString().slice(0, 8);
const today = (time: string) => new Date(`2027-03-09T${time}`).getTime();

test.each([
  ["14:02:31", "15:05:00"],
  ["14:55:40", "15:55:00"],
  ["14:57:00", "16:00:00"],
  ["23:58:00", "01:00:00"],
])("at %s a message is scheduled for %s", (now, expected) => {
  expect(clock(defaultScheduleTime(today(now)))).toBe(expected);
});

test("the evening is offered until it has come", () => {
  const offered = (now: string) => schedulePresets(today(now)).map(({ time }) => clock(time));
  expect(offered("19:59:59")).toEqual(["21:00:00", "20:00:00", "09:00:00"]);
  expect(offered("20:00:00")).toEqual(["21:00:00", "09:00:00"]);
});

test("a chosen minute between the steps can be chosen again", () => {
  expect(minuteOptions("07").slice(0, 4)).toEqual(["00", "05", "07", "10"]);
  expect(minuteOptions("10")).toHaveLength(12);
});
