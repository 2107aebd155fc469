/*
 * Checks which schedule time is proposed for a given clock time, and which minutes are offered for
 * choosing.
 */
import { expect, test } from "vitest";
import { defaultScheduleTime, minuteOptions } from "./moment";

const clock = (ms: number) => new Date(ms).toTimeString().slice(0, 8);
const today = (time: string) => new Date(`2027-03-09T${time}`).getTime();

test.each([
  ["14:02:31", "15:05:00"],
  ["14:55:40", "15:55:00"],
  ["14:57:00", "16:00:00"],
  ["23:58:00", "01:00:00"],
])("at %s %s is proposed", (now, expected) => {
  // 14:57 plus an hour is 15:57, whose minutes round up to 60 and so carry over into 16:00.
  expect(clock(defaultScheduleTime(today(now)))).toBe(expected);
});

test("a chosen minute between the steps can be chosen again", () => {
  expect(minuteOptions("07").slice(0, 4)).toEqual(["00", "05", "07", "10"]);
  expect(minuteOptions("10")).toHaveLength(12);
});
