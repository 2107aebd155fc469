import type { AgendaItem } from "@proto/ulmera/v1/rpc/event_pb";
import { translate } from "@/i18n/i18n";
import { minuteMs } from "@/lib/durations";
import { perLanguage } from "@/text/per-language";
import { isAllDay, type Occurrence } from "./occurrences";

const formatters = perLanguage((language) => {
  const formatter = (options: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat(language, options);
  return {
    clock: formatter({ hour: "2-digit", minute: "2-digit", hourCycle: "h23" }),
    weekday: formatter({ weekday: "short" }),
    month: formatter({ month: "short" }),
    day: formatter({ weekday: "short", day: "numeric", month: "short" }),
    longDay: formatter({ weekday: "long", day: "numeric", month: "long" }),
  };
});

/** What begins later is no matter of minutes. */
const TODAY_STARTS_IN_MAX_MIN = 120;

const minutesUntil = (ms: number, nowMs: number): number => Math.round((ms - nowMs) / minuteMs);

/** "09:30", whatever the language. */
export const formatClockTime = (ms: number): string => formatters().clock.format(ms);

/** "09:30–10:00", or that it takes the whole day. */
export const formatTimeRange = (startMs: number, endMs: number): string =>
  isAllDay({ startMs, endMs })
    ? translate("ulmera.hub.cal.allDay")
    : `${formatClockTime(startMs)}–${formatClockTime(endMs)}`;

/** "Fri, 9 May" */
export const formatEventDay = (ms: number): string => formatters().day.format(ms);

/** "Fri, 9 May 09:30–10:00" */
export const formatDayAndTime = (occurrence: Occurrence): string => {
  const { startMs, endMs } = occurrence;
  const gap = isAllDay(occurrence) ? " · " : " ";
  return `${formatEventDay(startMs)}${gap}${formatTimeRange(startMs, endMs)}`;
};

/** "Friday, 9 May", as the beginning of a line. */
export function formatLongEventDay(ms: number): string {
  const day = formatters().longDay.format(ms);
  return day.charAt(0).toUpperCase() + day.slice(1);
}

/** "MAY", over the day of the month. */
export const formatTileMonth = (ms: number): string =>
  formatters().month.format(ms).replace(".", "").toUpperCase();

/** "in 5 min"; null when it isn't soon. */
export function startsSoonLabel(startMs: number, nowMs: number): string | null {
  const min = minutesUntil(startMs, nowMs);
  return min >= 1 && min <= TODAY_STARTS_IN_MAX_MIN
    ? translate("ulmera.events.startsIn", { min })
    : null;
}

/** "in 5 min", or the weekday. */
export const eventStartsLabel = ({ occursAtMs }: AgendaItem, nowMs: number): string =>
  startsSoonLabel(Number(occursAtMs), nowMs) ?? formatters().weekday.format(Number(occursAtMs));

/** "live for 5 min" */
export const liveForLabel = ({ startMs }: Occurrence, nowMs: number): string =>
  translate("ulmera.events.liveFor", { min: Math.max(1, -minutesUntil(startMs, nowMs)) });

/** "until 15:00", or that the end is over. */
export const untilLabel = ({ endMs }: Occurrence, nowMs: number): string =>
  endMs > nowMs
    ? translate("ulmera.events.until", { time: formatClockTime(endMs) })
    : translate("ulmera.events.overtime");

/** "Live · 5 min left" */
export function liveLeftLabel(occurrence: Occurrence, nowMs: number): string {
  const { endMs } = occurrence;
  if (endMs <= nowMs) return translate("ulmera.events.card.liveOvertime");
  if (isAllDay(occurrence)) return translate("ulmera.hub.home.liveNow");
  return translate("ulmera.events.card.liveLeft", { min: Math.max(1, minutesUntil(endMs, nowMs)) });
}
