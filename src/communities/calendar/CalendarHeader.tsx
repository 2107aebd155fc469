/*
 * Steers the calendar: steps back and forth, jumps to today or to a chosen day, and switches
 * between the views. Nothing is handed to a parent for this: the anchor and the view are read from
 * the shared calendarView and written through its setters, so whatever else reads them follows.
 * Only planning a meeting goes through a callback, and its button is there only if the callback
 * is. In a compact window the switch becomes a native select on a second line.
 */
import { CalendarPlus, ChevronDown, ChevronLeft, ChevronRight } from "lucide-react";
import { useState } from "react";
import {
  type CalendarView,
  calendarRange,
  calendarView,
  midnightAfter,
  setCalendarAnchor,
  setCalendarView,
} from "@/derived/events/calendar-view";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { Calendar } from "@/ui/controls/Calendar";
import { IconButton } from "@/ui/controls/IconButton";
import { NativeSelect } from "@/ui/controls/NativeSelect";
import { SegmentedControl } from "@/ui/controls/SegmentedControl";
import { Popover, PopoverContent, PopoverTrigger } from "@/ui/menus/Popover";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";
import { monthTitle } from "./calendar-texts";

/**
 * Sets the order in the switch. Each value is also the last part of a translation key, so a new
 * view needs a text of that name.
 */
const CALENDAR_VIEWS: readonly CalendarView[] = ["day", "threeDay", "week", "month"];

/** The same view some steps on. */
export function movedAnchor(anchor: Date, view: CalendarView, steps: number): Date {
  // Counts from the first of the month: 31 January with the month raised by one would run over
  // into March. Date carries the year along, so December plus one step is January of the next
  // year.
  if (view === "month") return new Date(anchor.getFullYear(), anchor.getMonth() + steps, 1);
  // One step is as long as the range on show: with a daysCount of 3, two steps back ask for -6
  // days.
  return midnightAfter(anchor, steps * calendarRange(anchor, view).daysCount);
}

/** What the calendar shows, and a new meeting for whoever may plan one. */
export function CalendarHeader({ onPlan }: { onPlan?: () => void }) {
  const translate = useTranslate();
  // Besides choosing the control, this adds an empty span of full width, which breaks the flex row
  // so that the today button and the select start a new line.
  const isCompact = useWindowSizeClass() === "compact";
  const { anchor, view } = useValue(calendarView);
  // The new anchor is worked out from the one on show at this render; the arrows pass -1 and 1.
  const move = (steps: number) => setCalendarAnchor(movedAnchor(anchor, view, steps));
  // Built once for both the select and the segmented control, so the two offer the same views in
  // the same order.
  const options = CALENDAR_VIEWS.map((value) => ({
    value,
    label: translate(`ulmera.hub.cal.view.${value}`),
  }));
  const label = translate("ulmera.hub.cal.viewLabel");
  return (
    <header className="flex shrink-0 flex-wrap items-center gap-2 px-3 py-2.5 @max-[45rem]:gap-1.5">
      <MonthButton />
      <span className={cn("flex", isCompact && "ml-auto")}>
        <IconButton
          size="sm"
          icon={<ChevronLeft />}
          title={translate("ulmera.hub.cal.prev")}
          onClick={() => move(-1)}
        />
        <IconButton
          size="sm"
          icon={<ChevronRight />}
          title={translate("ulmera.hub.cal.next")}
          onClick={() => move(1)}
        />
      </span>
      {isCompact && <span className="w-full" />}
      <Button
        variant="outline"
        size="sm"
        onClick={() => setCalendarAnchor(new Date())}
        className="in-data-sheet:h-11 @max-[45rem]:px-2"
      >
        {translate("ulmera.hub.cal.today")}
      </Button>
      {isCompact ? (
        <span className="min-w-0 flex-1">
          <NativeSelect
            size="sm"
            aria-label={label}
            className="w-full"
            value={view}
            onChange={({ target }) => setCalendarView(target.value as CalendarView)}
          >
            {options.map(({ value, label }) => (
              <option key={value} value={value}>
                {label}
              </option>
            ))}
          </NativeSelect>
        </span>
      ) : (
        <SegmentedControl
          aria-label={label}
          value={view}
          options={options}
          onChange={setCalendarView}
          // The longest words still leave room for the button behind them.
          className="order-1 w-full @min-[41rem]:order-none @min-[41rem]:ml-auto @min-[41rem]:w-auto @max-[45rem]:[&_button]:px-2"
        />
      )}
      {onPlan && (
        <Button
          size="sm"
          aria-label={translate("ulmera.hub.home.newMeeting")}
          onClick={onPlan}
          className="in-data-sheet:h-11 in-data-sheet:px-3 px-2 @max-[41rem]:ml-auto"
        >
          <CalendarPlus />
          <span className="hidden @min-[51rem]:inline">
            {translate("ulmera.hub.home.newMeeting")}
          </span>
        </Button>
      )}
    </header>
  );
}

/** The month on show; opens a calendar to jump to any day. */
function MonthButton() {
  // Read here again rather than passed in, so the button depends only on the shared state.
  const { anchor, view } = useValue(calendarView);
  // The popover is controlled, because choosing a day has to close it from code.
  const [isOpen, setOpen] = useState(false);
  // Moves the anchor and leaves the view alone: a day picked in the week view shows the range
  // around that day.
  const choose = (day: Date) => {
    setCalendarAnchor(day);
    setOpen(false);
  };
  // The title takes the anchor in the month view, since the grid there also holds days of other
  // months and may begin with one. Elsewhere the first day on show decides: for a week from 30
  // March to 5 April it names March, even with the anchor on 2 April.
  return (
    <Popover open={isOpen} onOpenChange={setOpen}>
      <PopoverTrigger asChild>
        <Button
          variant="ghost"
          size="sm"
          // Wide enough for every month: the arrows behind it stay under the pointer.
          className="-ml-1 min-w-44 justify-start gap-1 px-2 font-bold font-title text-base"
        >
          {monthTitle(view === "month" ? anchor : calendarRange(anchor, view).start)}
          <ChevronDown />
        </Button>
      </PopoverTrigger>
      <PopoverContent align="start" className="w-auto p-3">
        <Calendar
          mode="single"
          required
          selected={anchor}
          defaultMonth={anchor}
          onSelect={choose}
        />
      </PopoverContent>
    </Popover>
  );
}
