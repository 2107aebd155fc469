/*
 * Checks the wording of dates and times in English and Russian against fixed moments. Each test
 * passes its own `now` where the result depends on it, so the real clock has no say. The time zone
 * is set once for all tests, and the language by each test, since both are shared state. Many
 * moments sit next to midnight or a clock change, where counting hours instead of calendar days
 * would give another answer.
 */
import i18next from "i18next";
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { type Language, setLanguage } from "@/i18n/i18n";
import {
  firstWeekday,
  formatDateTime,
  formatDayHeader,
  formatLastSeen,
  formatListDate,
  formatTimeOfDay,
  searchTimeLabel,
} from "./dates";

// The clocks of Berlin change on 29 March and on 25 October 2026.
beforeAll(() => void vi.stubEnv("TZ", "Europe/Berlin"));
// Zone and language are both global to the process or module, so both are put back.
afterAll(async () => {
  vi.unstubAllEnvs();
  await setLanguage("en");
});

/**
 * A date and time without an offset is read in the local zone. Call this inside a test, once
 * `beforeAll` has set Berlin.
 */
const ms = (local: string) => new Date(local).getTime();
/** Platforms differ in the blank before "AM". */
const plain = (text: string) => text.replace(/\s/g, " ");

describe.each<[Language, ...string[]]>([
  ["en", "09:05 AM", "Sun", "Sat", "Mar 23", "12/31/25", "09:05 AM"],
  ["ru", "09:05", "вс", "сб", "23 мар.", "31.12.25", "09:05"],
])("a chat's time in %s", (language, ...texts) => {
  test("gets coarser with the days", async () => {
    await setLanguage(language);
    // A Monday, the day after the clocks went forward. From midnight on 23 March to midnight today
    // there are 167 hours, or 6.96 days; only rounding to 7 makes that moment a date instead of a
    // weekday.
    const now = ms("2026-03-30T12:00");
    const times = [
      "2026-03-30T09:05",
      "2026-03-29T23:59",
      "2026-03-28T00:01",
      "2026-03-23T23:59",
      "2025-12-31T12:00",
      "2026-03-31T09:05",
    ];
    // This function takes seconds, unlike the others here, hence the division. The last moment
    // lies in tomorrow and still shows a time, as a negative count of days is treated like today.
    expect(times.map((time) => plain(formatListDate(ms(time) / 1000, now)))).toEqual(texts);
    expect([formatListDate(0), formatListDate(null)]).toEqual(["", ""]);
  });
});

// Unlike the chat list, a search has no weekdays: one minute before midnight yesterday is already
// a numeric date.
test.each<[Language, ...string[]]>([
  ["en", "12:01 AM", "03/29", "12/31/25"],
  ["ru", "00:01", "29.03", "31.12.25"],
])("a found message's time in %s is short", async (language, ...texts) => {
  await setLanguage(language);
  const now = ms("2026-03-30T12:00");
  const times = ["2026-03-30T00:01", "2026-03-29T23:59", "2025-12-31T12:00"];
  expect(times.map((time) => plain(searchTimeLabel(ms(time), now)))).toEqual(texts);
});

describe.each<[Language, ...string[]]>([
  ["en", "Today", "Yesterday", "March 28", "October 24, 2025"],
  ["ru", "Сегодня", "Вчера", "28 марта", "24 октября 2025 г."],
])("the heading of a day in %s", (language, ...texts) => {
  test("names the near days", async () => {
    await setLanguage(language);
    // Ten minutes into the day, 23:59 of the same date is still ahead and yet "Today".
    const now = ms("2026-03-30T00:10");
    const times = ["2026-03-30T23:59", "2026-03-29T00:00", "2026-03-28T23:59", "2025-10-24T12:00"];
    // A `BigInt` covers the schema's 64-bit times, which must become numbers before `Date` takes
    // them.
    expect(times.map((time) => plain(formatDayHeader(BigInt(ms(time)), now)))).toEqual(texts);
  });
});

describe.each<[Language, ...string[]]>([
  [
    "en",
    "last seen recently",
    "last seen today at 12:05 AM",
    "last seen yesterday at 10:00 AM",
    "last seen Oct 24, 2026",
  ],
  [
    "ru",
    "был(а) недавно",
    "был(а) сегодня в 0:05",
    "был(а) вчера в 10:00",
    "был(а) 24 окт. 2026 г.",
  ],
])("last seen in %s", (language, ...texts) => {
  test("yesterday is the day before, however long it was", async () => {
    await setLanguage(language);
    // The day before had 25 hours. Its midnight is 25 / 24 = 1.04 days back, which rounds to
    // yesterday; that of 24 October is 49 / 24 = 2.04 days back and gets a date.
    const now = ms("2026-10-26T09:00");
    // Zero counts as no known time and gives "recently", not a date in 1970.
    const times = [0, ms("2026-10-26T00:05"), ms("2026-10-25T10:00"), ms("2026-10-24T23:59")];
    expect(times.map((time) => plain(formatLastSeen(time, now)))).toEqual(texts);
  });
});

test("a moment in full has its day and its time", async () => {
  await setLanguage("en");
  expect(plain(formatDateTime(ms("2031-05-09T17:30")))).toBe("May 9, 2031, 5:30 PM");
  expect(formatDateTime(null)).toBe("");
});

test("a malformed stored language doesn't stop the clock", async () => {
  // Goes past `setLanguage` straight to i18next. `Intl` constructors throw a `RangeError` for a
  // malformed tag such as this one, yet a time is still expected.
  await i18next.changeLanguage("en_!");
  expect(plain(formatTimeOfDay(ms("2026-03-30T21:05")))).toBe("09:05 PM");
});

test("English chosen by its two letters has the dates and weeks of the browser's own", async () => {
  // The first English entry is the British one, so the day comes before the month and the week
  // begins on Monday.
  vi.stubGlobal("navigator", { languages: ["ru", "en-GB", "en-US"] });
  const inAutumn = () => [formatListDate(ms("2025-10-24T12:00") / 1000), firstWeekday()];
  await setLanguage("en");
  expect(inAutumn()).toEqual(["24/10/25", 1]);
  vi.unstubAllGlobals();
  // Going through Russian makes the second "en" a change of language rather than a repeat, now
  // with the environment's own `navigator`.
  await setLanguage("ru");
  await setLanguage("en");
  expect(inAutumn()).toEqual(["10/24/25", 0]);
});
