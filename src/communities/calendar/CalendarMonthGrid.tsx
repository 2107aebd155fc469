/*
 * Shows a month as a grid of seven columns and six rows, each cell with its date, its first
 * meetings and a count of the rest. A click on a meeting goes to onOpen, and a click elsewhere in
 * the cell goes to onPickDay. The weekday names stand outside the sliding and scrolling part, so
 * they stay in place when the month changes. The grid keeps no state and draws what it is given.
 */
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { CalendarEventPill, itemKey, type OpenItem } from "./CalendarEvents";
import { isWeekend } from "./CalendarTimeGrid";
import { dayName, shortMonthName, weekdayName } from "./calendar-texts";
import type { CalendarDay } from "./day-layout";
import { Slide } from "./Slide";

type Props = {
  /**
   * Filled in row by row, so the days must be in order and come in whole weeks, 42 for the six
   * rows. The first seven also supply the weekday names.
   */
  days: readonly CalendarDay[];
  /**
   * Its month is the one on show; days of other months are dimmed.
   */
  anchor: Date;
  todayStartMs: number;
  slide: { id: string; direction: number };
  onOpen: OpenItem;
  onPickDay: (dayStartMs: number) => void;
};

/**
 * Shared by all-day and timed meetings: a cell shows no more than this many of both together.
 */
const shownItems = 3;

/** Six weeks, with the first meetings of each day. */
export const CalendarMonthGrid = ({ days, slide, ...props }: Props) => (
  <>
    <div className="grid shrink-0 grid-cols-7 border-border border-b pb-1.5 text-center text-muted-foreground text-xs">
      {days.slice(0, 7).map(({ startMs }) => (
        <span key={new Date(startMs).getDay()}>{weekdayName(startMs)}</span>
      ))}
    </div>
    <div className="min-h-0 flex-1 overflow-y-auto">
      <div className="relative h-full min-h-153 overflow-clip">
        <Slide {...slide} className="absolute inset-0">
          <div className="grid h-full grid-cols-7 grid-rows-6">
            {days.map((day) => (
              <MonthCell key={day.startMs} day={day} {...props} />
            ))}
          </div>
        </Slide>
      </div>
    </div>
  </>
);

type CellProps = Omit<Props, "days" | "slide"> & { day: CalendarDay };

function MonthCell({ day, anchor, todayStartMs, onOpen, onPickDay }: CellProps) {
  const { startMs, allDay, items } = day;
  const date = new Date(startMs);
  // Both must be the same local midnight to the millisecond, or no day is marked as today.
  const isToday = startMs === todayStartMs;
  // One all-day and four timed meetings leave 5 - 3 = 2, shown as +2. With two meetings it is -1,
  // and no count appears.
  const left = allDay.length + items.length - shownItems;
  // All-day meetings come first and so take the places before timed ones do. The flag travels
  // along because the pill hides the time of an all-day meeting.
  const shown = [
    ...allDay.map((item) => ({ item, isAllDay: true })),
    ...items.map((item) => ({ item, isAllDay: false })),
  ].slice(0, shownItems);
  // The button for the day fills the cell beneath the content. The content layer lets the pointer
  // through and only the pills take it back, so a click beside a pill, on the date or on the count
  // still reaches the day.
  return (
    <div
      className={cn(
        "relative flex min-w-0 flex-col gap-0.5 border-border/60 border-r border-b px-0.5 pt-1",
        isWeekend(startMs) && "bg-tint-rest",
      )}
    >
      <button
        type="button"
        aria-label={dayName(startMs)}
        onClick={() => onPickDay(startMs)}
        className={cn("absolute inset-0 hover:bg-tint-hover", focusRing)}
      />
      <div
        className={cn(
          "pointer-events-none relative flex min-w-0 flex-col gap-0.5 *:pointer-events-auto",
          // What is over there too isn't dimmed twice.
          date.getMonth() !== anchor.getMonth() && "opacity-45 *:opacity-100",
        )}
      >
        <span className="pointer-events-none! flex h-5.5 items-center gap-1 text-xs max-sm:gap-0.5">
          <span
            aria-current={isToday ? "date" : undefined}
            className={cn(
              "grid size-5.5 shrink-0 place-items-center rounded-full font-semibold tabular-nums",
              isToday && "bg-primary text-primary-foreground",
            )}
          >
            {date.getDate()}
          </span>
          {date.getDate() === 1 && (
            <span className="truncate text-muted-foreground max-sm:text-2xs">
              {shortMonthName(startMs)}
            </span>
          )}
        </span>
        {shown.map(({ item, isAllDay }) => (
          <CalendarEventPill key={itemKey(item)} item={item} isAllDay={isAllDay} onOpen={onOpen} />
        ))}
        {left > 0 && (
          <span className="pointer-events-none! pl-1.5 font-semibold text-2xs text-muted-foreground leading-3.5">
            +{left}
          </span>
        )}
      </div>
    </div>
  );
}
