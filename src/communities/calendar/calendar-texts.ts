/*
 * Turns timestamps and dates into short calendar labels in the language that perLanguage passes
 * in. The exported functions call formatters() at each use and keep no formatter of their own.
 */
import { perLanguage } from "@/text/per-language";

const formatters = perLanguage((language) => {
  const formatter = (options: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat(language, options);
  return {
    weekday: formatter({ weekday: "short" }),
    month: formatter({ month: "long" }),
    shortMonth: formatter({ month: "short" }),
    day: formatter({ day: "numeric", month: "long" }),
  };
});

/** "Thu" */
export const weekdayName = (ms: number): string => formatters().weekday.format(ms);
/** "May" */
export const shortMonthName = (ms: number): string =>
  formatters().shortMonth.format(ms).replace(".", "");
/** "8 May" */
export const dayName = (ms: number): string => formatters().day.format(ms);

/** "May 2025" */
export function monthTitle(date: Date): string {
  // Some languages write months in lower case: French "mai" becomes "Mai 2025".
  const month = formatters().month.format(date);
  return `${month.charAt(0).toUpperCase()}${month.slice(1)} ${date.getFullYear()}`;
}
