/*
 * Checks the texts for an event's time and for what is left of it.
 */
import { expect, test } from "vitest";
import { hourMs, minuteMs } from "@/lib/durations";
import { formatDayAndTime, liveLeftLabel } from "./event-texts";

test("of a whole day no hours and minutes are told", () => {
  const startMs = new Date(2026, 4, 8, 9, 30).getTime();
  // At 09:45 an event of one hour has 45 minutes left; one of 24 hours counts as all day.
  const during = startMs + 15 * minuteMs;
  const tell = (hours: number) => {
    const occurrence = { startMs, endMs: startMs + hours * hourMs };
    return [formatDayAndTime(occurrence), liveLeftLabel(occurrence, during)];
  };
  expect(tell(1)).toEqual(["Fri, May 8 09:30–10:30", "Live · 45 min left"]);
  expect(tell(24)).toEqual(["Fri, May 8 · All day", "live now"]);
});
