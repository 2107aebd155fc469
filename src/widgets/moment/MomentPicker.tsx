/*
 * Lets the user choose a day in a calendar and an hour and minute in two lists. The chosen value
 * and the month on show both belong to the caller: each choice is handed up as a whole new value
 * with one part replaced, and turning a page changes only the month. A sideways swipe over the
 * calendar turns pages through the same callback as the calendar itself.
 */
import { type ComponentProps, type TouchEvent, useRef } from "react";
import { useTranslate } from "@/i18n/i18n";
import { clockFieldNames } from "@/text/dates";
import { Calendar } from "@/ui/controls/Calendar";
import { HOUR_OPTIONS, type Moment, minuteOptions } from "./moment";
import { TimeSelect } from "./TimeSelect";

type Props = {
  value: Moment;
  onChange: (value: Moment) => void;
  /** The month on show; another one than that of the day while the user looks around. */
  month: Date;
  onMonthChange: (month: Date) => void;
  /** Days that can't be chosen. */
  disabled: ComponentProps<typeof Calendar>["disabled"];
};

/** Chooses a day and a clock time. */
export function MomentPicker({ value, onChange, month, onMonthChange, disabled }: Props) {
  const translate = useTranslate();
  const swipe = useMonthSwipe(month, onMonthChange);
  const label = translate("ulmera.middle.schedule.timeLabel");
  // Added to the common label, so that the two lists are told apart when read aloud.
  const { hour, minute } = clockFieldNames();
  return (
    <>
      <div className="shrink-0 touch-pan-y overflow-clip" {...swipe}>
        <Calendar
          mode="single"
          required
          selected={value.day}
          onSelect={(day: Date) => onChange({ ...value, day })}
          month={month}
          onMonthChange={onMonthChange}
          disabled={disabled}
          className="w-full"
        />
      </div>
      <div className="flex items-center gap-2 text-sm">
        <span className="flex-1 font-semibold">{label}</span>
        <TimeSelect
          label={`${label}, ${hour}`}
          options={HOUR_OPTIONS}
          value={value.hour}
          onChange={(hour) => onChange({ ...value, hour })}
        />
        :
        <TimeSelect
          label={`${label}, ${minute}`}
          options={minuteOptions(value.minute)}
          value={value.minute}
          onChange={(minute) => onChange({ ...value, minute })}
        />
      </div>
    </>
  );
}

/**
 * In CSS pixels: a finger that moved 39 does nothing, one that moved 40 turns the page.
 */
const swipeDistance = 40;

/** A finger that moves sideways turns the calendar's pages. */
function useMonthSwipe(month: Date, onMonthChange: (month: Date) => void) {
  // A ref, because where the finger started changes nothing on the screen and needs no new
  // drawing.
  const start = useRef<number | null>(null);
  return {
    onTouchStart: (event: TouchEvent) => {
      start.current = event.touches[0]?.clientX ?? null;
    },
    onTouchEnd: (event: TouchEvent) => {
      const from = start.current;
      // Cleared before any return, so one start serves for one swipe at most.
      start.current = null;
      const to = event.changedTouches[0]?.clientX;
      if (from === null || to === undefined || Math.abs(to - from) < swipeDistance) return;
      // A finger going left pulls the next month in, one going right the month before.
      const step = to < from ? 1 : -1;
      // Always the first day: the 31st of January moved on by a month would land in March. Date
      // carries the year, so month 12 is January of the next one and -1 December of the last.
      onMonthChange(new Date(month.getFullYear(), month.getMonth() + step, 1));
    },
  };
}
