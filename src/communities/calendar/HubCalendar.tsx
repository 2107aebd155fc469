/*
 * Joins the shared calendar state with the agenda and chooses the grid to draw. The anchor and
 * view give a range, the range gives the items, and both give the days that either grid shows.
 * Local state holds only what is open: the meeting being looked at and the start of the one being
 * planned. The grids and the header report clicks upwards, and the dialogs at the end follow those
 * two values.
 */
import type { AgendaItem } from "@proto/ulmera/v1/rpc/event_pb";
import { useMemo, useState } from "react";
import {
  calendarRange,
  calendarView,
  setCalendarAnchor,
  setCalendarView,
} from "@/derived/events/calendar-view";
import { eventIdOf, occurrenceOf } from "@/derived/events/occurrences";
import { useAgendaRange } from "@/derived/events/use-agenda";
import { useEventChatOptions } from "@/derived/events/use-event-chats";
import { useDerived, useValue } from "@/lib/store/hooks";
import { minuteClock } from "@/lib/store/minute-clock";
import { startOfDay } from "@/text/dates";
import { useStillShown } from "@/ui/overlays/use-still-shown";
import { EventDetailsGate, EventDialogGate } from "../events/entry";
import { CalendarHeader } from "./CalendarHeader";
import { CalendarMonthGrid } from "./CalendarMonthGrid";
import { CalendarTimeGrid } from "./CalendarTimeGrid";
import { calendarDays, nextSlot } from "./day-layout";

/** The meetings of all chats, by day, week or month. All calendars of the page show the same. */
export function HubCalendar() {
  const { anchor, view } = useValue(calendarView);
  // Memoised because the days below depend on its identity; a new object at each render would lay
  // them out again each time.
  const range = useMemo(() => calendarRange(anchor, view), [anchor, view]);
  const items = useAgendaRange(range.fromMs, range.toMs);
  const days = useMemo(() => calendarDays(range, view, items), [range, view, items]);
  // Reads the minute clock but gives the same number all day, so the mark of today moves on at
  // midnight.
  const todayStartMs = useDerived(() => startOfDay(new Date(minuteClock.get())), []);
  // Without a chat to plan in, neither the header button nor the free slots get a handler, and
  // both disappear.
  const canPlan = useEventChatOptions().length > 0;
  const [opened, setOpened] = useState<AgendaItem | null>(null);
  // Set by the header with the next slot or by a click in the time grid. It opens the dialog and
  // places the dashed outline, and null closes both.
  const [plannedMs, setPlannedMs] = useState<number | null>(null);

  // In the month view, the first of the month stands for the page: an anchor moved from the 3rd to
  // the 20th stays on the same slide.
  const first =
    view === "month"
      ? new Date(anchor.getFullYear(), anchor.getMonth(), 1).getTime()
      : range.fromMs;
  const slide = useSlide(view, first);
  // An item without an event id has no details to open, so the click does nothing.
  const open = (item: AgendaItem) => eventIdOf(item) && setOpened(item);
  const showDay = (dayStartMs: number) => {
    setCalendarAnchor(new Date(dayStartMs));
    setCalendarView("day");
  };
  const shared = { days, todayStartMs, slide, onOpen: open, onPickDay: showDay };
  return (
    <div className="@container flex min-h-0 min-w-0 flex-1 flex-col">
      <CalendarHeader onPlan={canPlan ? () => setPlannedMs(nextSlot(Date.now())) : undefined} />
      {view === "month" ? (
        <CalendarMonthGrid {...shared} anchor={anchor} />
      ) : (
        <CalendarTimeGrid
          {...shared}
          plannedMs={plannedMs}
          onPickSlot={canPlan ? setPlannedMs : undefined}
        />
      )}
      <OpenedEvent item={opened} onClose={() => setOpened(null)} />
      <PlannedEvent startMs={plannedMs} onClose={() => setPlannedMs(null)} />
    </div>
  );
}

/** Where the content slides from when it changes. */
function useSlide(view: string, first: number) {
  const [last, setLast] = useState({ view, first, direction: 0 });
  // Also ends the render that setLast below starts: by then the values match. The stored direction
  // is returned, so a later render for another reason doesn't change it halfway.
  if (last.view === view && last.first === first) {
    return { id: `${view}:${first}`, direction: last.direction };
  }
  // A later start gives 1, an earlier one -1. After a change of view the starts can't be compared,
  // so it is 0.
  const direction = last.view === view ? Math.sign(first - last.first) : 0;
  // Set during render and not in an effect, so React renders again before showing anything and the
  // new id and its direction arrive together.
  setLast({ view, first, direction });
  return { id: `${view}:${first}`, direction };
}

function OpenedEvent({ item, onClose }: { item: AgendaItem | null; onClose: () => void }) {
  // The content comes from the held value while open follows item itself, so closing doesn't
  // depend on the content being gone.
  const shown = useStillShown(item);
  const eventId = shown && eventIdOf(shown);
  if (!shown || !eventId) return null;
  return (
    <EventDetailsGate
      eventId={eventId}
      occurrence={occurrenceOf(shown)}
      open={item !== null}
      onOpenChange={(isOpen) => isOpen || onClose()}
    />
  );
}

function PlannedEvent({ startMs, onClose }: { startMs: number | null; onClose: () => void }) {
  // The dialog's key and start use this value and not startMs, which turns null on closing; null
  // becomes undefined, as for a dialog without a given start.
  const shownMs = useStillShown(startMs) ?? undefined;
  return (
    <EventDialogGate
      // What was chosen for another time says nothing about this one.
      key={shownMs}
      open={startMs !== null}
      onOpenChange={(isOpen) => isOpen || onClose()}
      initialStartMs={shownMs}
    />
  );
}
