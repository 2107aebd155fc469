/** How often an event may take place, and the rule that says so. */
export const EVENT_REPEAT_PRESETS = [
  { id: "once", rrule: "" },
  { id: "daily", rrule: "FREQ=DAILY" },
  { id: "weekdays", rrule: "FREQ=WEEKLY;BYDAY=MO,TU,WE,TH,FR" },
  { id: "weekly", rrule: "FREQ=WEEKLY" },
] as const;

export type RepeatPresetId = (typeof EVENT_REPEAT_PRESETS)[number]["id"];

/** Null for rules that others have made. */
export const repeatPresetId = (rrule: string | null | undefined): RepeatPresetId | null =>
  EVENT_REPEAT_PRESETS.find((preset) => preset.rrule === (rrule ?? ""))?.id ?? null;

/** The text that names the rule of a repeating event. */
export function recurrenceKey(rrule: string) {
  const id = repeatPresetId(rrule);
  return id === null || id === "once"
    ? "ulmera.events.section.recurring"
    : (`ulmera.events.dialog.repeat.${id}` as const);
}
