import type { KeyTail } from "@/i18n/keys";
import { startOfDay } from "@/text/dates";

const hourMs = 3_600_000;
const minuteStep = 5;

export const twoDigits = (value: number): string => String(value).padStart(2, "0");

export const HOUR_OPTIONS: readonly string[] = Array.from({ length: 24 }, (_, hour) =>
  twoDigits(hour),
);

/** Every fifth minute, and the one that is chosen already. */
export function minuteOptions(current: string): string[] {
  const steps = Array.from({ length: 60 / minuteStep }, (_, step) => twoDigits(step * minuteStep));
  return [...new Set([...steps, current])].sort();
}

/** A clock time on a day; the date's own time doesn't count. */
export const atTimeOfDay = (day: Date, hours: number, minutes: number): number =>
  new Date(day.getFullYear(), day.getMonth(), day.getDate(), hours, minutes).getTime();

/** In an hour, at the next full five minutes. */
export function defaultScheduleTime(now: number): number {
  const later = new Date(now + hourMs);
  const minutes = Math.ceil(later.getMinutes() / minuteStep) * minuteStep;
  return later.setMinutes(minutes, 0, 0);
}

export type SchedulePreset = { key: Preset; time: number };
type Preset = Extract<
  KeyTail<"ulmera.middle.schedule.">,
  "inHour" | "thisEvening" | "tomorrowMorning"
>;

/** Moments that many people choose, as long as they are still to come. */
export function schedulePresets(now: number): SchedulePreset[] {
  const today = new Date(startOfDay(new Date(now)));
  const tomorrow = new Date(today.getFullYear(), today.getMonth(), today.getDate() + 1);
  const evening = atTimeOfDay(today, 20, 0);
  return [
    { key: "inHour", time: defaultScheduleTime(now) },
    ...(evening > now ? [{ key: "thisEvening" as const, time: evening }] : []),
    { key: "tomorrowMorning", time: atTimeOfDay(tomorrow, 9, 0) },
  ];
}
