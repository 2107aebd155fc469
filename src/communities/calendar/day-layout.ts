import type { AgendaItem } from "@proto/ulmera/v1/rpc/event_pb";
import {
  type CalendarRange,
  type CalendarView,
  midnightAfter,
} from "@/derived/events/calendar-view";
import { dayMs, minuteMs } from "@/lib/durations";

export const CALENDAR_HOUR_PX = 44;
export const dayPx = 24 * CALENDAR_HOUR_PX;
const leastChipPx = 22;
const ALL_DAY_MINUTES = 24 * 60;
const slotMinutes = 30;

/** How many meetings stand side by side before a number stands for the rest. */
const CALENDAR_MAX_LANES: Record<CalendarView, number> = { day: 6, threeDay: 3, week: 2, month: 1 };

export type PositionedItem = {
  readonly item: AgendaItem;
  readonly topPx: number;
  readonly heightPx: number;
  readonly lane: number;
  /** How many lanes the meetings that overlap here share. */
  readonly lanes: number;
};

export type Overflow = {
  readonly topPx: number;
  readonly lane: number;
  readonly lanes: number;
  readonly count: number;
};

export type DayLayout = {
  readonly positioned: readonly PositionedItem[];
  readonly overflows: readonly Overflow[];
};

/** Where the clock on the wall stands, from the midnight of a day; clocks may change in between. */
export function wallClockPx(ms: number, dayStartMs: number): number {
  const [at, start] = [new Date(ms), new Date(dayStartMs)];
  const days = Math.round(
    (Date.UTC(at.getFullYear(), at.getMonth(), at.getDate()) -
      Date.UTC(start.getFullYear(), start.getMonth(), start.getDate())) /
      dayMs,
  );
  const hours = at.getHours() + at.getMinutes() / 60 + at.getSeconds() / 3600;
  return (days * 24 + hours) * CALENDAR_HOUR_PX;
}

/** The half hour of the wall clock next to a place in a day's column. */
export function slotAt(px: number, dayStartMs: number): number {
  const slots = Math.floor(((px / CALENDAR_HOUR_PX) * 60) / slotMinutes + 0.5);
  const day = new Date(dayStartMs);
  return new Date(
    day.getFullYear(),
    day.getMonth(),
    day.getDate(),
    0,
    slots * slotMinutes,
  ).getTime();
}

/** Now, or the next half hour. */
export const nextSlot = (nowMs: number): number => {
  const slotMs = slotMinutes * minuteMs;
  return Math.ceil(nowMs / slotMs) * slotMs;
};

/** Puts meetings that overlap side by side. Those for which there is no lane are only counted. */
export function layoutDayLanes(
  items: readonly AgendaItem[],
  dayStartMs: number,
  laneLimit: number,
): DayLayout {
  const positioned: PositionedItem[] = [];
  const overflows: Overflow[] = [];
  let cluster: PositionedItem[] = [];
  let clusterEnd = Number.NEGATIVE_INFINITY;

  const closeCluster = () => {
    const needed = Math.max(...cluster.map(({ lane }) => lane)) + 1;
    const lanes = Math.min(needed, laneLimit);
    const isHidden = ({ lane }: PositionedItem) => needed > laneLimit && lane >= laneLimit - 1;
    const hidden = cluster.filter(isHidden);
    for (const entry of cluster) if (!isHidden(entry)) positioned.push({ ...entry, lanes });
    if (hidden.length > 0) {
      const topPx = Math.min(...hidden.map((entry) => entry.topPx));
      overflows.push({ topPx, lane: laneLimit - 1, lanes, count: hidden.length });
    }
    cluster = [];
    clusterEnd = Number.NEGATIVE_INFINITY;
  };

  for (const item of [...items].sort((a, b) => Number(a.occursAtMs - b.occursAtMs))) {
    const [start, end] = [Number(item.occursAtMs), Number(item.endsAtMs)];
    if (cluster.length > 0 && start >= clusterEnd) closeCluster();
    const busy = new Set(
      cluster.filter((entry) => Number(entry.item.endsAtMs) > start).map(({ lane }) => lane),
    );
    let lane = 0;
    while (busy.has(lane)) lane++;
    const topPx = wallClockPx(start, dayStartMs);
    const heightPx = Math.max(wallClockPx(end, dayStartMs) - topPx, leastChipPx);
    cluster.push({ item, topPx, heightPx, lane, lanes: 1 });
    clusterEnd = Math.max(clusterEnd, end);
  }
  if (cluster.length > 0) closeCluster();
  return { positioned, overflows };
}

export type CalendarDay = DayLayout & {
  readonly startMs: number;
  readonly items: readonly AgendaItem[];
  readonly allDay: readonly AgendaItem[];
};

/** The days of a range. A meeting stands in the day in which it starts. */
export function calendarDays(
  { start, daysCount }: CalendarRange,
  view: CalendarView,
  items: readonly AgendaItem[],
): CalendarDay[] {
  return Array.from({ length: daysCount }, (_, at) => {
    const startMs = midnightAfter(start, at).getTime();
    const endMs = midnightAfter(start, at + 1).getTime();
    const own = items.filter(({ occursAtMs }) => occursAtMs >= startMs && occursAtMs < endMs);
    const isAllDay = ({ event }: AgendaItem) => (event?.durationMin ?? 0) >= ALL_DAY_MINUTES;
    const timed = own.filter((item) => !isAllDay(item));
    return {
      startMs,
      items: timed,
      allDay: own.filter(isAllDay),
      ...layoutDayLanes(timed, startMs, CALENDAR_MAX_LANES[view]),
    };
  });
}
