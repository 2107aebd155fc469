/*
 * Draws a month grid for choosing days with react-day-picker, dressed in the app's own classes.
 * The interface language picks the locale, and firstWeekday decides which column comes first. The
 * caller's props are spread last, so a locale or weekStartsOn of its own wins over these.
 */
import "./calendar.css";
import { useReducedMotion } from "motion/react";
import { DayPicker, type DayPickerProps } from "react-day-picker";
import { enGB } from "react-day-picker/locale/en-GB";
import { enUS } from "react-day-picker/locale/en-US";
import { ru } from "react-day-picker/locale/ru";
import { currentLanguage, useLanguage } from "@/i18n/i18n";
import { firstWeekday } from "@/text/dates";
import { cn } from "@/ui/cn";
import { focusRing } from "./styles";

/**
 * Shared by both arrows, which add only their side. They are positioned against the months block,
 * the nearest relative ancestor, and so share the caption's row.
 */
const navButton = cn(
  "absolute top-0 grid size-8 place-items-center rounded-md text-muted-foreground hover:bg-tint-hover hover:text-foreground aria-disabled:pointer-events-none aria-disabled:opacity-50",
  focusRing,
);

/**
 * The tag must match as a whole, in either case: "en" and "en-US" give enUS, while "en-GB" or
 * another tag falls to enGB.
 */
const englishLocale = () => (/^en(-US)?$/i.test(currentLanguage()) ? enUS : enGB);

/** A month in which a day is chosen; always six weeks high, so that nothing below it moves. */
export function Calendar({ className, ...props }: DayPickerProps) {
  const language = useLanguage();
  // The hook may give null as well as a boolean; negated, null counts as motion allowed.
  const isStill = useReducedMotion();
  // className is merged with the defaults, but a classNames prop replaces the whole map below,
  // animations included.
  return (
    <DayPicker
      data-slot="calendar"
      fixedWeeks
      showOutsideDays
      // The old month is removed when its animation ends: without one it would stay.
      animate={!isStill}
      locale={language === "ru" ? ru : englishLocale()}
      weekStartsOn={firstWeekday()}
      className={cn("w-63 max-w-full select-none text-sm", className)}
      classNames={{
        months: "relative",
        month: "grid gap-2",
        nav: "absolute inset-x-0 top-0",
        button_previous: cn(navButton, "left-0"),
        button_next: cn(navButton, "right-0"),
        chevron: "size-4 fill-current",
        month_caption: "grid h-8 place-items-center font-semibold",
        caption_label: "first-letter:uppercase",
        // Large text on a narrow phone leaves a day less than its usual width.
        month_grid: "w-full table-fixed",
        weekday: "h-9 font-normal text-muted-foreground text-xs",
        day: "group/day p-0.5 text-center",
        day_button: cn(
          "h-8 w-full max-w-8 cursor-pointer rounded-md tabular-nums hover:bg-tint-hover group-data-outside/day:text-muted-foreground group-data-today/day:font-bold group-[[data-today]:not([aria-selected=true])]/day:text-accent",
          "group-aria-selected/day:bg-primary group-aria-selected/day:text-primary-foreground disabled:pointer-events-none disabled:opacity-40",
          focusRing,
        ),
        weeks_after_enter: "month-from-right",
        weeks_after_exit: "month-to-left",
        weeks_before_enter: "month-from-left",
        weeks_before_exit: "month-to-right",
        caption_after_enter: "caption-in",
        caption_after_exit: "caption-out",
        caption_before_enter: "caption-in",
        caption_before_exit: "caption-out",
      }}
      {...props}
    />
  );
}
