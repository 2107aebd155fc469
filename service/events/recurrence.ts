import { dayMs } from "@/lib/durations";
import { momentOf, wallTime } from "./zoned-time";

const weekdays = ["SU", "MO", "TU", "WE", "TH", "FR", "SA"];
const frequencies = ["DAILY", "WEEKLY", "MONTHLY", "YEARLY"] as const;

/** A day of the week; with an order, the first, second or last one of its month. */
type Weekday = { weekday: number; order: number };

export type Rule = {
  frequency: (typeof frequencies)[number];
  interval: number;
  count: number;
  /** As a clock in UTC, or for a time without a zone as the clock on the wall shows it. */
  until: { time: number; isUtc: boolean } | null;
  weekStart: number;
  days: readonly Weekday[];
  monthDays: readonly number[];
  months: readonly number[];
  /** Which of a period's days count: 1 is the first one, -1 the last. */
  positions: readonly number[];
};

const readNumber = (text: string, least: number, most: number): number | null =>
  /^[+-]?\d{1,4}$/.test(text) && Number(text) >= least && Number(text) <= most
    ? Number(text)
    : null;

function readList<T>(text: string, read: (part: string) => T | null): T[] | null {
  const parts = text.split(",").map(read);
  return parts.every((part) => part !== null) ? (parts as T[]) : null;
}

function readWeekday(text: string): Weekday | null {
  const [, order = "", name = ""] = text.match(/^([+-]?[1-5])?([A-Z]{2})$/) ?? [];
  const weekday = weekdays.indexOf(name);
  return weekday < 0 ? null : { weekday, order: Number(order) };
}

function readUntil(text: string): Rule["until"] {
  const [, year, month, day, , hour = 23, minute = 59, second = 59, zone] =
    text.match(/^(\d{4})(\d\d)(\d\d)(T(\d\d)(\d\d)(\d\d)(Z)?)?$/) ?? [];
  if (!year) return null;
  const [y, m, d, ...time] = [year, month, day, hour, minute, second].map(Number);
  return { time: Date.UTC(y ?? 0, (m ?? 1) - 1, d, ...time), isUtc: zone === "Z" };
}

const readers: { [part: string]: (text: string) => Partial<Rule> | null } = {
  FREQ: (text) => {
    const frequency = frequencies.find((name) => name === text);
    return frequency ? { frequency } : null;
  },
  INTERVAL: (text) => field("interval", readNumber(text, 1, 1000)),
  COUNT: (text) => field("count", readNumber(text, 1, 9999)),
  UNTIL: (text) => field("until", readUntil(text)),
  WKST: (text) => field("weekStart", readWeekday(text)?.weekday ?? null),
  BYDAY: (text) => field("days", readList(text, readWeekday)),
  BYMONTHDAY: (text) =>
    field(
      "monthDays",
      readList(text, (part) => readNumber(part, -31, 31) || null),
    ),
  BYMONTH: (text) =>
    field(
      "months",
      readList(text, (part) => readNumber(part, 1, 12)),
    ),
  BYSETPOS: (text) =>
    field(
      "positions",
      readList(text, (part) => readNumber(part, -366, 366) || null),
    ),
};

const field = <Name extends keyof Rule>(name: Name, value: Rule[Name] | null) =>
  value === null ? null : { [name]: value };

/** Reads the body of an iCalendar rule. Null for one that can't be read, or not be followed here. */
export function readRule(text: string): Rule | null {
  const rule: Partial<Rule> = {};
  for (const part of text.toUpperCase().split(";")) {
    const [name = "", value = ""] = part.split("=");
    const read = Object.hasOwn(readers, name) ? readers[name]?.(value) : null;
    if (!read) return null;
    Object.assign(rule, read);
  }
  if (!rule.frequency) return null;
  return {
    interval: 1,
    count: 0,
    until: null,
    weekStart: 1,
    days: [],
    monthDays: [],
    months: [],
    positions: [],
    ...rule,
    frequency: rule.frequency,
  };
}

/** A day of the calendar, counted from 1 January 1970. */
type Day = number;

const dayOf = (year: number, month: number, date: number): Day =>
  Date.UTC(year, month, date) / dayMs;

function partsOf(day: Day) {
  const date = new Date(day * dayMs);
  const [year, month] = [date.getUTCFullYear(), date.getUTCMonth()];
  return {
    year,
    month,
    date: date.getUTCDate(),
    weekday: date.getUTCDay(),
    daysInMonth: dayOf(year, month + 1, 1) - dayOf(year, month, 1),
  };
}

/** The rule with what it leaves to the first day: "weekly" means on the same day of the week. */
function completed(rule: Rule, first: Day): Rule {
  const { weekday, date, month } = partsOf(first);
  const isOpen = rule.days.length === 0 && rule.monthDays.length === 0;
  switch (rule.frequency) {
    case "DAILY":
      return rule;
    case "WEEKLY":
      return rule.days.length > 0 ? rule : { ...rule, days: [{ weekday, order: 0 }] };
    case "MONTHLY":
      return isOpen ? { ...rule, monthDays: [date] } : rule;
    case "YEARLY": {
      const months = rule.months.length > 0 ? rule.months : [month + 1];
      return { ...rule, months, monthDays: isOpen ? [date] : rule.monthDays };
    }
  }
}

function fits({ days, monthDays, months }: Rule, day: Day): boolean {
  const { month, date, weekday, daysInMonth } = partsOf(day);
  const isDay = ({ weekday: wanted, order }: Weekday) => {
    if (wanted !== weekday) return false;
    if (order === 0) return true;
    const place = order > 0 ? Math.ceil(date / 7) : -Math.ceil((daysInMonth - date + 1) / 7);
    return place === order;
  };
  return (
    (months.length === 0 || months.includes(month + 1)) &&
    (monthDays.length === 0 ||
      monthDays.includes(date) ||
      monthDays.includes(date - daysInMonth - 1)) &&
    (days.length === 0 || days.some(isDay))
  );
}

/** The first day of the rule's period number `index`, and of the period after it. */
function period({ frequency, interval, weekStart }: Rule, first: Day, index: number): [Day, Day] {
  const { year, month, weekday } = partsOf(first);
  const step = index * interval;
  switch (frequency) {
    case "DAILY":
      return [first + step, first + step + 1];
    case "WEEKLY": {
      const monday = first - ((weekday - weekStart + 7) % 7) + 7 * step;
      return [monday, monday + 7];
    }
    case "MONTHLY":
      return [dayOf(year, month + step, 1), dayOf(year, month + step + 1, 1)];
    case "YEARLY":
      return [dayOf(year + step, 0, 1), dayOf(year + step + 1, 0, 1)];
  }
}

function daysOf(rule: Rule, [from, to]: [Day, Day]): Day[] {
  const found = Array.from({ length: to - from }, (_, index) => from + index).filter((day) =>
    fits(rule, day),
  );
  if (rule.positions.length === 0) return found;
  return found.filter(
    (_, index) =>
      rule.positions.includes(index + 1) || rule.positions.includes(index - found.length),
  );
}

/** The number of the rule's period in which a day lies, or of the one before. */
function periodBefore({ frequency, interval }: Rule, first: Day, day: Day): number {
  const [begun, now] = [partsOf(first), partsOf(day)];
  const years = now.year - begun.year;
  const passed = {
    DAILY: day - first,
    WEEKLY: (day - first) / 7,
    MONTHLY: 12 * years + now.month - begun.month,
    YEARLY: years,
  };
  return Math.max(0, Math.floor(passed[frequency] / interval) - 1);
}

/** After 400 years the calendar repeats itself: what hasn't come by then never does. */
const CYCLE: Day = 146_097;

/**
 * The days on which a series takes place, as far as they lie in a range. The first one always counts,
 * whatever the rule says.
 */
function* seriesDays(rule: Rule, first: Day, from: Day, last: Day): Generator<Day> {
  yield first;
  const whole = completed(rule, first);
  const isCounted = rule.count > 0;
  let left = isCounted ? rule.count - 1 : Number.POSITIVE_INFINITY;
  // Nobody walks through the years of an old series, unless its days have to be counted.
  const end = isCounted ? Math.min(last, first + CYCLE) : last;
  for (let index = isCounted ? 0 : periodBefore(rule, first, from); ; index++) {
    const span = period(whole, first, index);
    // Beyond the calendar there are no days, and nothing that could be compared.
    if (!(span[0] <= end)) return;
    for (const day of daysOf(whole, span)) {
      if (day <= first) continue;
      if (left-- <= 0) return;
      yield day;
    }
  }
}

export type Series = { startsAtMs: bigint; rrule: string; timezone: string };

/**
 * When an event takes place from one moment on and before another. A series keeps its time on the clock
 * of its zone, also where clocks change.
 */
export function* occurrences(series: Series, fromMs: number, toMs: number): Generator<number> {
  const start = Number(series.startsAtMs);
  const rule = series.rrule ? readRule(series.rrule) : null;
  if (!rule) {
    if (start >= fromMs && start < toMs) yield start;
    return;
  }
  const { timezone } = series;
  const wall = wallTime(start, timezone);
  const first = Math.floor(wall / dayMs);
  // A day's margin on both sides, for the clocks of the world.
  const [from, last] = [Math.floor(fromMs / dayMs) - 1, Math.ceil(toMs / dayMs) + 1];
  for (const day of seriesDays(rule, first, from, last)) {
    if (day < from) continue;
    const at = wall + (day - first) * dayMs;
    const moment = day === first ? start : momentOf(at, timezone);
    const { until } = rule;
    if (moment >= toMs || (until && (until.isUtc ? moment : at) > until.time)) return;
    if (moment >= fromMs) yield moment;
  }
}
