import { hourMs } from "@/lib/durations";

const minuteStep = 5;

/** What a moment consists of while it is being chosen. The day's own time doesn't count. */
export type Moment = { readonly day: Date; readonly hour: string; readonly minute: string };

const twoDigits = (value: number): string => String(value).padStart(2, "0");

export const HOUR_OPTIONS: readonly string[] = Array.from({ length: 24 }, (_, hour) =>
  twoDigits(hour),
);

/** Every fifth minute, and the one that is chosen already. */
export function minuteOptions(current: string): string[] {
  const steps = Array.from({ length: 60 / minuteStep }, (_, step) => twoDigits(step * minuteStep));
  return [...new Set([...steps, current])].sort();
}

export function momentAt(time: number): Moment {
  const date = new Date(time);
  return { day: date, hour: twoDigits(date.getHours()), minute: twoDigits(date.getMinutes()) };
}

/** A clock time on a day; the date's own time doesn't count. */
export const atTimeOfDay = (day: Date, hours: number, minutes: number): number =>
  new Date(day.getFullYear(), day.getMonth(), day.getDate(), hours, minutes).getTime();

export const timeOf = ({ day, hour, minute }: Moment): number =>
  atTimeOfDay(day, Number(hour), Number(minute));

/** In an hour, at the next full five minutes. */
export function defaultScheduleTime(now: number): number {
  const later = new Date(now + hourMs);
  const minutes = Math.ceil(later.getMinutes() / minuteStep) * minuteStep;
  return later.setMinutes(minutes, 0, 0);
}
