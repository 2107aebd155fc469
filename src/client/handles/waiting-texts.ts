import { perLanguage } from "@/text/per-language";

const formatters = perLanguage((language) => {
  const duration = (unit: "second" | "minute" | "hour") =>
    new Intl.NumberFormat(language, { style: "unit", unit, unitDisplay: "short" });
  return {
    dateTime: new Intl.DateTimeFormat(language, { dateStyle: "medium", timeStyle: "short" }),
    seconds: duration("second"),
    minutes: duration("minute"),
    hours: duration("hour"),
  };
});

/** The moment from which something is possible again; empty when nobody named one. */
export const formatDateTime = (ms: number | null): string =>
  ms ? formatters().dateTime.format(ms) : "";

/** How long to wait, in one unit and never too short: "31 sec", "2 min". */
export function shortDurationText(seconds: number): string {
  const whole = Math.max(1, Math.ceil(seconds));
  if (whole < 60) return formatters().seconds.format(whole);
  if (whole < 3600) return formatters().minutes.format(Math.ceil(whole / 60));
  return formatters().hours.format(Math.ceil(whole / 3600));
}
