/*
 * Checks the lanes, hour positions and click slots of the calendar's day layout. Meetings are
 * built from clock times in local time, and pixels are divided by CALENDAR_HOUR_PX so that
 * expectations read as hours.
 */
import { create } from "@bufbuild/protobuf";
import { type AgendaItem, AgendaItemSchema } from "@proto/ulmera/v1/rpc/event_pb";
import { afterEach, expect, test, vi } from "vitest";
import { calendarRange } from "@/derived/events/calendar-view";
import { CALENDAR_HOUR_PX, calendarDays, layoutDayLanes, slotAt } from "./day-layout";

afterEach(() => vi.unstubAllEnvs());

const day = () => new Date(2025, 4, 8).getTime();

/** Meetings by their clock times: "10:15-10:45". */
const meetings = (times: string, dayStartMs = day()): AgendaItem[] =>
  times.split(" ").map((time) => {
    const [from = 0n, to = 0n] = time.split("-").map((clock) => {
      const [hours = 0, minutes = 0] = clock.split(":").map(Number);
      // setHours returns the new time in milliseconds, counted in the current time zone.
      return BigInt(new Date(dayStartMs).setHours(hours, minutes));
    });
    return create(AgendaItemSchema, { event: { title: time }, occursAtMs: from, endsAtMs: to });
  });

// In the first row the meetings take lanes 0, 1 and 2. With a limit of 2 the last lane becomes a
// counter, so two are hidden from 10:15, which is 10.25. A meeting that starts just as another
// ends begins a new group.
test.each([
  ["10:00-11:00 10:15-10:45 10:30-12:00", 2, "0/2", "+2 in 1/2 at 10.25"],
  ["10:00-11:00 10:15-10:45 10:30-12:00", 6, "0/3 1/3 2/3", ""],
  ["09:00-10:00 10:00-11:00", 2, "0/1 0/1", ""],
  ["09:00-12:00 09:00-09:30 09:45-10:15", 6, "0/2 1/2 1/2", ""],
  ["09:00-09:05 09:10-10:00", 2, "0/1 0/1", ""],
])("%s in %i lanes", (times, limit, lanes, hidden) => {
  const { positioned, overflows } = layoutDayLanes(meetings(times), day(), limit);
  expect(positioned.map((entry) => `${entry.lane}/${entry.lanes}`).join(" ")).toBe(lanes);
  const counters = overflows.map(
    (entry) =>
      `+${entry.count} in ${entry.lane}/${entry.lanes} at ${entry.topPx / CALENDAR_HOUR_PX}`,
  );
  expect(counters.join()).toBe(hidden);
});

test("everything stands where the clock on the wall says, also on the day it changes", () => {
  // This has to come before the first date is made, since the local times below depend on it.
  vi.stubEnv("TZ", "Europe/Berlin");
  const sunday = new Date(2025, 9, 26);
  const range = calendarRange(sunday, "threeDay");
  const monday = new Date(2025, 9, 27).getTime();
  const items = [
    ...meetings("01:30-03:30 10:00-11:00", sunday.getTime()),
    ...meetings("00:00-01:00", monday),
  ];
  const days = calendarDays(range, "threeDay", items);
  const places = days.map(({ positioned }) =>
    positioned.map(({ topPx, heightPx }) => [
      topPx / CALENDAR_HOUR_PX,
      heightPx / CALENDAR_HOUR_PX,
    ]),
  );
  // The clock goes back an hour that night, so 01:30 to 03:30 lasts three hours but is two tall.
  expect(places).toEqual([
    [
      [1.5, 2],
      [10, 1],
    ],
    [[0, 1]],
    [],
  ]);
  expect(days[1]?.startMs).toBe(monday);
  const clickedAt = (hours: number) => new Date(slotAt(hours * CALENDAR_HOUR_PX, sunday.getTime()));
  // 10:14 is 20.47 half hours, which rounds to 20; 10:15 is 20.5 and rounds up to 21.
  expect(clickedAt(10 + 14 / 60).toTimeString()).toMatch(/^10:00/);
  expect(clickedAt(10.25).toTimeString()).toMatch(/^10:30/);
});
