/*
 * Words a wait with `Intl` number formats kept per language, choosing the unit only after rounding
 * up to whole seconds.
 */
import { perLanguage } from "./per-language";

const formatters = perLanguage((language) => {
  const formatter = (unit: "second" | "minute" | "hour") =>
    new Intl.NumberFormat(language, { style: "unit", unit, unitDisplay: "short" });
  return { seconds: formatter("second"), minutes: formatter("minute"), hours: formatter("hour") };
});

/** How long to wait, in one unit and never too short: "31 sec", "2 min". */
export function shortDurationText(seconds: number): string {
  // Zero or less becomes 1, and 59.5 becomes 60, which then reads as one minute.
  const whole = Math.max(1, Math.ceil(seconds));
  if (whole < 60) return formatters().seconds.format(whole);
  // Rounding up can reach 60: 3599 seconds give 60 minutes, not one hour.
  if (whole < 3600) return formatters().minutes.format(Math.ceil(whole / 60));
  return formatters().hours.format(Math.ceil(whole / 3600));
}
