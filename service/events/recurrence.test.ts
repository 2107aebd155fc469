/*
 * Checks which rules can be read and when their series take place, without a service or a
 * database. Most cases go through shown, which turns occurrences into the text a clock in the zone
 * would show, so that expectations read like a calendar and a shift of an hour is seen at once.
 */
import { expect, test } from "vitest";
import { dayMs } from "@/lib/durations";
import { occurrences, readRule } from "./recurrence";

const at = (text: string) => Date.parse(text);
/**
 * A range of 365 days from a moment, as two arguments for occurrences.
 */
const year = (text: string) => [at(text), at(text) + 365 * dayMs] as const;

test("a series that never takes place again is given up soon, however far somebody looks", () => {
  const rules = ["FREQ=DAILY", "FREQ=WEEKLY", "FREQ=MONTHLY", "FREQ=YEARLY"];
  for (const rule of [...rules, ...rules, ...rules]) {
    // 30 February never comes, and the count forces a walk from the first day on. That walk ends
    // 400 years after 1970, long before the year 9000 asked for here.
    const rrule = `${rule};COUNT=9999;BYMONTH=2;BYMONTHDAY=30`;
    const series = { startsAtMs: 0n, rrule, timezone: "UTC" };
    const from = at("9000-01-01");
    expect([...occurrences(series, from, from + 1e10)]).toEqual([]);
  }
});

/** The first occurrences after a moment, as the clock of the zone shows them. */
function shown(start: string, rrule: string, timezone: string, from = start, most = 5): string[] {
  const series = { startsAtMs: BigInt(at(start)), rrule, timezone };
  const clock = new Intl.DateTimeFormat("en-GB", {
    timeZone: timezone,
    weekday: "short",
    day: "numeric",
    month: "short",
    hour: "2-digit",
    minute: "2-digit",
  });
  const found: string[] = [];
  for (const moment of occurrences(series, ...year(from))) {
    // A series without an end would otherwise fill the whole year.
    if (found.length === most) break;
    // Drops the commas, spaces and colons, which leaves five values in the British order: weekday,
    // day, month, hour, minute.
    const parts = clock.formatToParts(moment).filter(({ type }) => type !== "literal");
    const [weekday, day, month, hour, minute] = parts.map(({ value }) => value);
    found.push(`${weekday} ${day} ${month} ${hour}:${minute}`);
  }
  return found;
}

// The first day counts even where the rule doesn't fit it: for the last Friday with COUNT=3,
// Tuesday 24 March uses up one, leaving 27 March and 24 April. With BYSETPOS=-1, the last of
// March's 22 working days is the 31st.
test.each([
  ["a single one", "", ["Tue 24 Mar 10:00"]],
  ["every day", "FREQ=DAILY;COUNT=3", ["Tue 24 Mar 10:00", "Wed 25 Mar 10:00", "Thu 26 Mar 10:00"]],
  [
    "on weekdays",
    "FREQ=WEEKLY;BYDAY=MO,TU,WE,TH,FR",
    [
      "Tue 24 Mar 10:00",
      "Wed 25 Mar 10:00",
      "Thu 26 Mar 10:00",
      "Fri 27 Mar 10:00",
      "Mon 30 Mar 10:00",
    ],
  ],
  ["every second week", "FREQ=WEEKLY;INTERVAL=2;COUNT=2", ["Tue 24 Mar 10:00", "Tue 7 Apr 10:00"]],
  [
    "on another day than the first",
    "FREQ=WEEKLY;BYDAY=MO;UNTIL=20260406T235959Z",
    ["Tue 24 Mar 10:00", "Mon 30 Mar 10:00", "Mon 6 Apr 10:00"],
  ],
  ["monthly", "FREQ=MONTHLY;COUNT=3", ["Tue 24 Mar 10:00", "Fri 24 Apr 10:00", "Sun 24 May 10:00"]],
  [
    "on the last Friday",
    "FREQ=MONTHLY;BYDAY=-1FR;COUNT=3",
    ["Tue 24 Mar 10:00", "Fri 27 Mar 10:00", "Fri 24 Apr 10:00"],
  ],
  [
    "on the last working day",
    "FREQ=MONTHLY;BYDAY=MO,TU,WE,TH,FR;BYSETPOS=-1;COUNT=3",
    ["Tue 24 Mar 10:00", "Tue 31 Mar 10:00", "Thu 30 Apr 10:00"],
  ],
  ["on a day that never comes", "FREQ=YEARLY;BYMONTH=2;BYMONTHDAY=30", ["Tue 24 Mar 10:00"]],
])("%s", (_, rrule, expected) => {
  // 09:00 UTC is 10:00 in Berlin on this day. Clocks change on 29 March, so later rows at 10:00
  // also show that the hour is kept.
  expect(shown("2026-03-24T09:00Z", rrule, "Europe/Berlin")).toEqual(expected);
});

test("a series keeps its hour where clocks change, and years later", () => {
  const rule = "FREQ=WEEKLY";
  // Clocks go forward on 29 March: a quarter past two isn't there that night, and comes an hour later.
  expect(shown("2026-03-22T01:15Z", rule, "Europe/Berlin", "2026-03-22T01:15Z", 3)).toEqual([
    "Sun 22 Mar 02:15",
    "Sun 29 Mar 03:15",
    "Sun 5 Apr 02:15",
  ]);
  // They go back on 25 October: half past two is there twice, and counts once.
  expect(shown("2026-10-18T00:30Z", rule, "Europe/Berlin", "2026-10-18T00:00Z", 3)).toEqual([
    "Sun 18 Oct 02:30",
    "Sun 25 Oct 02:30",
    "Sun 1 Nov 02:30",
  ]);
  // Ten years lie between the start and the range, and 03:30 UTC is 09:00 in a zone five and a
  // half hours ahead.
  expect(shown("2016-03-24T03:30Z", "FREQ=DAILY", "Asia/Kolkata", "2026-03-24T00:00Z", 1)).toEqual([
    "Tue 24 Mar 09:00",
  ]);
});

// Every one fails for its own reason: no part at all, a part without a name, an unknown frequency,
// an unknown part, a count below 1, and no such weekday. One bad part spoils the whole rule.
test.each([
  "",
  "WEEKLY",
  "FREQ=HOURLY",
  "FREQ=DAILY;BYHOUR=3",
  "FREQ=DAILY;COUNT=0",
  "FREQ=WEEKLY;BYDAY=XX",
])("the rule %j can't be read", (rule) => {
  expect(readRule(rule)).toBeNull();
});
