import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import { translate } from "@/i18n/i18n";
import { dayMs } from "@/lib/durations";
import { timeNow } from "@/lib/store/minute-clock";
import { perLanguage } from "./per-language";
import type { Maybe } from "./records";

/** Milliseconds since 1970; the schema's are 64-bit integers. */
export type Milliseconds = number | bigint;

const formatters = perLanguage((language) => {
  const formatter = (options: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat(language, options);
  return {
    time: formatter({ hour: "2-digit", minute: "2-digit" }),
    weekday: formatter({ weekday: "short" }),
    shortDay: formatter({ day: "numeric", month: "short" }),
    numericDay: formatter({ day: "2-digit", month: "2-digit" }),
    numericDate: formatter({ day: "2-digit", month: "2-digit", year: "2-digit" }),
    longDay: formatter({ day: "numeric", month: "long" }),
    longDate: formatter({ day: "numeric", month: "long", year: "numeric" }),
    seenTime: formatter({ hour: "numeric", minute: "2-digit" }),
    seenDate: formatter({ day: "numeric", month: "short", year: "numeric" }),
    dateTime: formatter({ dateStyle: "medium", timeStyle: "short" }),
    shortDateTime: formatter({
      day: "numeric",
      month: "short",
      hour: "2-digit",
      minute: "2-digit",
    }),
    month: formatter({ month: "long", year: "numeric" }),
    longDateTime: formatter({ dateStyle: "long", timeStyle: "short" }),
  };
});

type WeekInfo = { firstDay: number };
/** Browsers have it as a method, older ones as a property, or not at all. */
type LocaleWithWeeks = Intl.Locale & { getWeekInfo?: () => WeekInfo; weekInfo?: WeekInfo };

/** The day with which a week begins where the user lives; Sunday is 0. */
export const firstWeekday = perLanguage((language) => {
  const locale: LocaleWithWeeks = new Intl.Locale(language);
  const info = locale.getWeekInfo?.() ?? locale.weekInfo;
  return ((info?.firstDay ?? 1) % 7) as 0 | 1 | 2 | 3 | 4 | 5 | 6;
});

/** "hour" and "minute", for fields that hold one of them. */
export const clockFieldNames = perLanguage((language) => {
  const names = new Intl.DisplayNames(language, { type: "dateTimeField" });
  return { hour: names.of("hour"), minute: names.of("minute") };
});

/** The local midnight at which the day of `date` begins. */
export function startOfDay(date: Date): number {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime();
}

/** Calendar days from one moment to another. The day of a clock change has 23 or 25 hours. */
function daysBetween(earlier: Date, later: Date): number {
  return Math.round((startOfDay(later) - startOfDay(earlier)) / dayMs);
}

/** When a chat was last active: time, weekday, day or date, the further back the coarser. */
export function formatListDate(seconds: Maybe<number>, now = timeNow()): string {
  if (!seconds) return "";
  const [date, today] = [new Date(seconds * 1000), new Date(now)];
  const { time, weekday, shortDay, numericDate } = formatters();
  const days = daysBetween(date, today);
  if (days <= 0) return time.format(date);
  if (days < 7) return weekday.format(date);
  const isThisYear = date.getFullYear() === today.getFullYear();
  return (isThisYear ? shortDay : numericDate).format(date);
}

/** When a message was sent that a search has found: time, day, or day and year. */
export function searchTimeLabel(ms: Milliseconds, now = timeNow()): string {
  const [date, today] = [new Date(Number(ms)), new Date(now)];
  const { time, numericDay, numericDate } = formatters();
  if (startOfDay(date) === startOfDay(today)) return time.format(date);
  return (date.getFullYear() === today.getFullYear() ? numericDay : numericDate).format(date);
}

export function formatTimeOfDay(ms: Milliseconds): string {
  return formatters().time.format(Number(ms));
}

/** A moment in full; empty when there is none. */
export const formatDateTime = (ms: Maybe<Milliseconds>): string =>
  ms ? formatters().dateTime.format(Number(ms)) : "";

/** The same with the month in letters, for what must not be misread. */
export const formatLongDateTime = (ms: Maybe<Milliseconds>): string =>
  ms ? formatters().longDateTime.format(Number(ms)) : "";

/** The same in a few letters, for lists: "8 May, 14:12". */
export const formatShortDateTime = (ms: Maybe<Milliseconds>): string =>
  ms ? formatters().shortDateTime.format(Number(ms)) : "";

/** "May 2025", over what is from then; empty when there is no time. */
export const monthLabel = (ms: Maybe<Milliseconds>): string =>
  ms ? formatters().month.format(Number(ms)) : "";

export function messageTimeLabel(message: Message): string {
  return message.createdAtMs ? formatTimeOfDay(message.createdAtMs) : "";
}

/** The heading over the messages of one day. */
export function formatDayHeader(ms: Milliseconds, now = timeNow()): string {
  const [date, today] = [new Date(Number(ms)), new Date(now)];
  const days = daysBetween(date, today);
  if (days === 0) return translate("ulmera.middle.helpers.today");
  if (days === 1) return translate("ulmera.middle.helpers.yesterday");
  const { longDay, longDate } = formatters();
  const isThisYear = date.getFullYear() === today.getFullYear();
  return (isThisYear ? longDay : longDate).format(date);
}

export function formatLastSeen(ms: Maybe<Milliseconds>, now = timeNow()): string {
  if (!ms) return translate("ulmera.right.info.lastSeenRecently");
  const date = new Date(Number(ms));
  const { seenTime, seenDate } = formatters();
  switch (daysBetween(date, new Date(now))) {
    case 0:
      return translate("ulmera.right.info.lastSeenTodayAt", { time: seenTime.format(date) });
    case 1:
      return translate("ulmera.right.info.lastSeenYesterdayAt", { time: seenTime.format(date) });
    default:
      return translate("ulmera.right.info.lastSeenAtDate", { date: seenDate.format(date) });
  }
}
