/*
 * Works out the preset moments from a given time, in local days, so that callers decide what
 * counts as now.
 */
import type { KeyTail } from "@/i18n/keys";
import { startOfDay } from "@/text/dates";
import { atTimeOfDay, defaultScheduleTime } from "@/widgets/moment/moment";

export type SchedulePreset = { key: Preset; time: number };
type Preset = Extract<
  KeyTail<"ulmera.middle.schedule.">,
  "inHour" | "thisEvening" | "tomorrowMorning"
>;

/** Moments that many people choose, as long as they are still to come. */
export function schedulePresets(now: number): SchedulePreset[] {
  const today = new Date(startOfDay(new Date(now)));
  // Counts by calendar day, not by 24 hours: a day past the month's end rolls over, so 31 March
  // gives 1 April.
  const tomorrow = new Date(today.getFullYear(), today.getMonth(), today.getDate() + 1);
  const evening = atTimeOfDay(today, 20, 0);
  return [
    { key: "inHour", time: defaultScheduleTime(now) },
    ...(evening > now ? [{ key: "thisEvening" as const, time: evening }] : []),
    { key: "tomorrowMorning", time: atTimeOfDay(tomorrow, 9, 0) },
  ];
}
