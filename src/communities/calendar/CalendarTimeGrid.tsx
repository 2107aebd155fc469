/*
 * Shows one or more days as columns on a scale of 24 hours, with day heads above and, if needed, a
 * row for all-day meetings. Heads, all-day row and body share one column template, which keeps
 * them in line. Positions come ready from day-layout; a column only stacks its layers: free slots,
 * the line of now, meetings, counts of hidden meetings and the outline of a planned one. At mount
 * the body scrolls near the current hour and holds that place through changes of height until the
 * user scrolls.
 */
import { AnimatePresence } from "motion/react";
import { useLayoutEffect, useRef } from "react";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { minuteClock } from "@/lib/store/minute-clock";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import {
  CalendarEventChip,
  CalendarEventPill,
  itemKey,
  lanePlace,
  type OpenItem,
} from "./CalendarEvents";
import { dayName, weekdayName } from "./calendar-texts";
import { CALENDAR_HOUR_PX, type CalendarDay, dayPx, slotAt, wallClockPx } from "./day-layout";
import { Slide } from "./Slide";

type Props = {
  days: readonly CalendarDay[];
  /**
   * Compared with the start of each day, so it must be the same local midnight that the days use.
   */
  todayStartMs: number;
  slide: { id: string; direction: number };
  /** Where the new meeting will stand that is being planned. */
  plannedMs: number | null;
  /**
   * Gets the item of a chip in the columns as well as of a pill in the all-day row.
   */
  onOpen: OpenItem;
  /**
   * Called by the counts of meetings that found no place in their column, which lead to the day
   * itself.
   */
  onPickDay: (dayStartMs: number) => void;
  /** None for users who may not plan anything. */
  onPickSlot?: (startMs: number) => void;
};

const hours = Array.from({ length: 24 }, (_, hour) => hour);
/**
 * The earliest hour that the first scroll goes to, however early it is now.
 */
const firstHour = 8;
/** So that the label of the hour stays whole. */
const aboveHourPx = 10;

/**
 * Counts Sunday (0) and Saturday (6) in local time, whatever day the week begins with.
 */
export const isWeekend = (ms: number): boolean => [0, 6].includes(new Date(ms).getDay());

/** Begins with the hour before this one, and stays there in any height until somebody scrolls. */
function keepAtNow(box: HTMLElement): () => void {
  // At 14:30 this is 13; at 05:00 the hour before would be 4, so 8 is taken instead.
  const hour = Math.max(firstHour, new Date().getHours() - 1);
  // Null until the first placement, which must go through without being compared with anything.
  let placedAt: number | null = null;
  const place = () => {
    // The furthest the box can scroll at its present height; a taller box has a smaller value.
    const lowest = box.scrollHeight - box.clientHeight;
    // Tells a scroll by the user from one forced by a new height. With placedAt 700 and the box
    // grown until lowest is 650, the browser pulls scrollTop to 650, which equals the minimum, so
    // placing goes on. A scrollTop of 400 fits neither and is left alone. The tolerance of 1 px
    // takes up fractions.
    if (placedAt !== null && Math.abs(box.scrollTop - Math.min(placedAt, lowest)) > 1) return;
    box.scrollTo({ top: hour * CALENDAR_HOUR_PX - aboveHourPx });
    // Read back instead of reusing the wanted value, because the browser cuts it off at the end:
    // with 900 wanted and 700 possible, 700 is kept. When the box shrinks later, the next call
    // gets closer to 900.
    placedAt = box.scrollTop;
  };
  // Placed at once and not left to the observer, so the position is right before the first paint.
  place();
  const observer = new ResizeObserver(place);
  observer.observe(box);
  // Handed back through the layout effect as its cleanup, so the observer ends with the grid.
  return () => observer.disconnect();
}

/** Days beside each other, hour by hour. */
export function CalendarTimeGrid(props: Props) {
  const { days, todayStartMs, slide } = props;
  const translate = useTranslate();
  const scroller = useRef<HTMLDivElement>(null);
  // Runs once per mount: moving to other days keeps the scroll position. As a layout effect it
  // acts before the browser paints, so no jump from midnight is seen.
  useLayoutEffect(() => (scroller.current ? keepAtNow(scroller.current) : undefined), []);
  // The minimum of 0 lets a column get narrower than its content; with plain 1fr, a long title
  // could widen one column and put it out of line with its head.
  const columns = { gridTemplateColumns: `repeat(${days.length}, minmax(0, 1fr))` };
  // One all-day meeting on any day brings the row for all columns; without one the row takes no
  // space.
  const hasAllDay = days.some(({ allDay }) => allDay.length > 0);
  return (
    <>
      <div className="relative ml-12 h-13 shrink-0 overflow-clip">
        <Slide {...slide} className="absolute inset-0">
          <div className="grid h-full" style={columns}>
            {days.map(({ startMs }) => (
              <DayHead key={startMs} startMs={startMs} isToday={startMs === todayStartMs} />
            ))}
          </div>
        </Slide>
      </div>
      {hasAllDay && (
        <div className="flex shrink-0 pb-1">
          <span className="flex h-4.5 w-12 shrink-0 items-center px-1 text-3xs text-muted-foreground leading-2.5">
            {translate("ulmera.hub.cal.allDay")}
          </span>
          <div className="grid min-w-0 flex-1" style={columns}>
            {days.map(({ startMs, allDay }) => (
              <div key={startMs} className="grid min-w-0 content-start gap-0.5 px-0.5">
                {allDay.map((item) => (
                  <CalendarEventPill
                    key={itemKey(item)}
                    item={item}
                    onOpen={props.onOpen}
                    isAllDay
                  />
                ))}
              </div>
            ))}
          </div>
        </div>
      )}
      <div
        ref={scroller}
        className="flex min-h-0 flex-1 overflow-y-auto overscroll-contain border-border border-t"
      >
        <div aria-hidden="true" className="w-12 shrink-0" style={{ height: dayPx }}>
          {hours.map((hour) => (
            <div
              key={hour}
              className="-translate-y-2 pr-2 text-right text-2xs text-muted-foreground tabular-nums leading-4"
              style={{ height: CALENDAR_HOUR_PX }}
            >
              {hour > 0 && `${String(hour).padStart(2, "0")}:00`}
            </div>
          ))}
        </div>
        {/* The dot of the line of now stands out of the first day. */}
        <div className="relative -ml-1 min-w-0 flex-1 overflow-x-clip" style={{ height: dayPx }}>
          <Slide {...slide} className="absolute inset-0 left-1">
            <div className="grid h-full" style={columns}>
              {days.map((day) => (
                <DayColumn key={day.startMs} day={day} {...props} />
              ))}
            </div>
          </Slide>
        </div>
      </div>
    </>
  );
}

const DayHead = ({ startMs, isToday }: { startMs: number; isToday: boolean }) => (
  <div className="flex flex-col items-center text-muted-foreground text-xs">
    <span className={cn(isToday && "font-semibold text-primary-text")}>{weekdayName(startMs)}</span>
    <span
      aria-current={isToday ? "date" : undefined}
      className={cn(
        "mt-0.5 grid size-6.5 place-items-center rounded-full font-semibold text-foreground text-sm tabular-nums",
        isToday && "bg-primary text-primary-foreground",
      )}
    >
      {new Date(startMs).getDate()}
    </span>
  </div>
);

function DayColumn({
  day,
  todayStartMs,
  plannedMs,
  onOpen,
  onPickDay,
  onPickSlot,
}: Props & { day: CalendarDay }) {
  // A meeting is either among the positioned entries or counted in an overflow. Overflow buttons
  // are keyed by topPx, so two of one day may not begin at the same height.
  const { startMs, positioned, overflows } = day;
  const isToday = startMs === todayStartMs;
  // The planned time lies somewhere within the day while startMs is its beginning, so the local
  // dates are compared and not the numbers.
  const isPlannedHere =
    plannedMs !== null && new Date(plannedMs).toDateString() === new Date(startMs).toDateString();
  // Later children lie over earlier ones, so the slot button comes first. It fills the column,
  // which makes offsetY the distance from the top of the day, as slotAt needs it. The planned
  // outline lets the pointer through and is one hour high, whatever length the meeting gets.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a width of its own
    <div
      role="group"
      aria-label={dayName(startMs)}
      className={cn(
        "relative border-border/60 border-l",
        isWeekend(startMs) && "bg-tint-rest",
        isToday && "bg-primary/8",
      )}
      style={{
        backgroundImage: `repeating-linear-gradient(transparent 0 ${CALENDAR_HOUR_PX - 1}px, hsl(var(--border) / 0.6) ${CALENDAR_HOUR_PX - 1}px ${CALENDAR_HOUR_PX}px)`,
      }}
    >
      {onPickSlot && (
        // Under the meetings, which keep their clicks to themselves. The keyboard has its own button.
        <button
          type="button"
          tabIndex={-1}
          aria-hidden="true"
          // Else the focus would come back to it, where nobody sees it.
          onMouseDown={(event) => event.preventDefault()}
          onClick={({ nativeEvent }) => onPickSlot(slotAt(nativeEvent.offsetY, startMs))}
          className="absolute inset-0 cursor-default"
        />
      )}
      {isToday && <NowLine dayStartMs={startMs} />}
      <AnimatePresence>
        {positioned.map((entry, order) => (
          <CalendarEventChip
            key={itemKey(entry.item)}
            entry={entry}
            order={order}
            onOpen={onOpen}
          />
        ))}
      </AnimatePresence>
      {overflows.map((entry) => (
        <button
          key={entry.topPx}
          type="button"
          onClick={() => onPickDay(startMs)}
          style={{ ...lanePlace(entry), top: entry.topPx }}
          className={cn(
            "absolute h-5 rounded-sm bg-muted font-semibold text-2xs text-muted-foreground hover:text-foreground",
            focusRing,
          )}
        >
          +{entry.count}
        </button>
      ))}
      {isPlannedHere && (
        <span
          aria-hidden="true"
          className="pointer-events-none absolute inset-x-0.5 rounded-sm border-[1.5px] border-primary-text/70 border-dashed bg-primary/10"
          style={{ top: wallClockPx(plannedMs, startMs), height: CALENDAR_HOUR_PX }}
        />
      )}
    </div>
  );
}

function NowLine({ dayStartMs }: { dayStartMs: number }) {
  // Read in a component of its own, so a tick of the clock moves the line without rendering the
  // whole column again.
  const now = useValue(minuteClock);
  return (
    <span
      aria-hidden="true"
      className="pointer-events-none absolute inset-x-0 h-px bg-accent"
      style={{ top: wallClockPx(now, dayStartMs) }}
    >
      <span className="-top-1 -left-1 absolute size-2 rounded-full bg-accent motion-safe:animate-pulse" />
    </span>
  );
}
