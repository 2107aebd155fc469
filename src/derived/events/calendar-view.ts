import { ValueStore } from "@/lib/store/value-store";
import { startOfDay } from "@/text/dates";

export type CalendarView = "day" | "threeDay" | "week" | "month";

export type CalendarRange = {
  /** The local midnight at which the first day begins. */
  readonly start: Date;
  readonly daysCount: number;
  readonly fromMs: number;
  /** The local midnight after the last day. */
  readonly toMs: number;
};

const daysShown: Record<CalendarView, number> = { day: 1, threeDay: 3, week: 7, month: 42 };

/** What the calendar shows: a view, and a day in it. */
export const calendarView = new ValueStore<{ readonly anchor: Date; readonly view: CalendarView }>({
  anchor: new Date(),
  view: "week",
});

export function setCalendarAnchor(anchor: Date | ((current: Date) => Date)): void {
  const current = calendarView.get();
  const next = typeof anchor === "function" ? anchor(current.anchor) : anchor;
  calendarView.set({ ...current, anchor: next });
}

export const setCalendarView = (view: CalendarView): void =>
  calendarView.set({ ...calendarView.get(), view });

export const resetCalendarView = (): void => calendarView.set({ anchor: new Date(), view: "week" });

/** The local midnight some days after that of `date`, also where clocks change in between. */
export const midnightAfter = (date: Date, days: number): Date =>
  new Date(date.getFullYear(), date.getMonth(), date.getDate() + days);

const mondayOf = (date: Date): Date => midnightAfter(date, -((date.getDay() + 6) % 7));

export function calendarRange(anchor: Date, view: CalendarView): CalendarRange {
  const daysCount = daysShown[view];
  const start =
    view === "month"
      ? mondayOf(new Date(anchor.getFullYear(), anchor.getMonth(), 1))
      : view === "week"
        ? mondayOf(anchor)
        : new Date(startOfDay(anchor));
  const toMs = midnightAfter(start, daysCount).getTime();
  return { start, daysCount, fromMs: start.getTime(), toMs };
}
