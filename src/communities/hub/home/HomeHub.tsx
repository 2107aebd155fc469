/*
 * Lays out the panel of today with the calendar beside it where there is room, and else puts the
 * calendar behind a button in a dialog. The measured width of the box decides, not that of the
 * window. The day and the view to show are set outside the component, so one handler serves both
 * places of the calendar.
 */
import type { AgendaItem } from "@proto/ulmera/v1/rpc/event_pb";
import { motion } from "motion/react";
import { useRef, useState } from "react";
import { setCalendarAnchor, setCalendarView } from "@/derived/events/calendar-view";
import { useTranslate } from "@/i18n/i18n";
import { PartPlace } from "@/shell/lazy-part";
import { DialogTitle } from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { useSize } from "@/ui/use-size";
import { HubCalendar } from "../../calendar/entry";
import { useIsNews } from "../use-is-news";
import { CalendarSurface } from "./CalendarSurface";
import { TodayPanel } from "./TodayPanel";

/** From this width on the calendar stands beside the panel. */
const HOME_CALENDAR_MIN_REM = 48;

/**
 * Turns the bound in rem into pixels with the text size in force at this render: at 16px it is
 * 768px, at 20px it is 960px. A size that can't be parsed gives NaN, which falls back to 16.
 */
const remPx = (): number =>
  Number.parseFloat(getComputedStyle(document.documentElement).fontSize) || 16;

/** The first page of a company: today, and the calendar beside it or in a dialog. */
export function HomeHub({ items }: { items: readonly AgendaItem[] }) {
  const box = useRef<HTMLDivElement>(null);
  const width = useSize(box)?.width;
  const isNews = useIsNews();
  const [isCalendarOpen, setCalendarOpen] = useState(false);
  // Until it is measured there is neither the calendar nor its button.
  const isCollapsed = width !== undefined && width < HOME_CALENDAR_MIN_REM * remPx();
  // A wide page shows the calendar itself. A narrow one that follows begins without it.
  if (isCalendarOpen && !isCollapsed) setCalendarOpen(false);
  const openCalendar = () => setCalendarOpen(true);
  // Points the calendar to today before the dialog opens, so that it needn't change its day in
  // view. On a wide page the calendar stands there already and setting the two values is enough.
  const showToday = () => {
    setCalendarAnchor(new Date());
    setCalendarView("day");
    if (isCollapsed) openCalendar();
  };
  return (
    <div ref={box} className="flex min-h-0 flex-1 gap-3 px-2 pt-1">
      <TodayPanel
        items={items}
        onMoreToday={showToday}
        onOpenCalendar={isCollapsed ? openCalendar : undefined}
        className={isCollapsed ? "w-full sm:px-3" : "w-88 shrink-0 pl-3"}
      />
      {width !== undefined && !isCollapsed && (
        <div className="relative mb-2 flex min-w-0 flex-1">
          <CalendarSurface place="page" className="inset-ring-1 inset-ring-foreground/8" />
          <motion.div
            initial={isNews.current && { opacity: 0 }}
            animate={{ opacity: 1 }}
            transition={{ delay: 0.12, duration: 0.18 }}
            className="relative flex min-w-0 flex-1 overflow-hidden rounded-2xl [--on:hsl(var(--card))]"
          >
            <PartPlace>
              <HubCalendar />
            </PartPlace>
          </motion.div>
        </div>
      )}
      <CalendarDialog open={isCalendarOpen} onOpenChange={setCalendarOpen} />
    </div>
  );
}

type DialogProps = { open: boolean; onOpenChange: (open: boolean) => void };

/**
 * Gives the calendar its place on a narrow page. The DialogTitle can't be seen, but it gives the
 * dialog a name for screen readers.
 */
function CalendarDialog(props: DialogProps) {
  const title = useTranslate()("ulmera.hub.home.calendar");
  return (
    <ResponsiveDialog {...props}>
      <ResponsiveDialogContent
        fullscreen
        pageTitle={title}
        shouldFocusContent
        className="gap-0 p-0 sm:h-[calc(var(--app-h)*0.85)] sm:max-w-6xl sm:pt-11"
        sheetClassName="gap-0 p-0 pb-(--safe-bottom)"
      >
        <DialogTitle className="sr-only">{title}</DialogTitle>
        <PartPlace>
          <HubCalendar />
        </PartPlace>
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}
