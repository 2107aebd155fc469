/*
 * Stacks a greeting, the calls going on, the meetings of today and the notifications in one
 * column. The height of the panel is measured and handed to the meetings, which draw as many rows
 * as their share of it allows and leave the rest to a button. The notifications take the height
 * that is left and scroll in it. Those that arrive while the user has scrolled down are counted in
 * a notice and highlighted once the list is back at its top.
 */
import type { AgendaItem } from "@proto/ulmera/v1/rpc/event_pb";
import { ArrowUp, Bell, Calendar, CalendarDays, Check, Mail, PhoneCall } from "lucide-react";
import { useLayoutEffect, useMemo, useRef, useState } from "react";
import { ulmera } from "@/client/current-client";
import { agendaLoaded } from "@/derived/events/agenda";
import { formatLongEventDay } from "@/derived/events/event-texts";
import { eventIdOf } from "@/derived/events/occurrences";
import {
  type NotificationRow,
  useInviteNotifications,
  useUnreadActivityNotifications,
} from "@/derived/notifications/rows";
import { useTranslate } from "@/i18n/i18n";
import { isSameList } from "@/lib/same";
import { useDerived, useValue } from "@/lib/store/hooks";
import { minuteClock } from "@/lib/store/minute-clock";
import { deleteNotification } from "@/shell/notifications/answer-notification";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { focusRing } from "@/ui/controls/styles";
import { smoothScroll } from "@/ui/stillness";
import { useSize } from "@/ui/use-size";
import { NotificationItem } from "@/widgets/notifications/NotificationItem";
import { useGreeting } from "../greeting";
import { useLiveCalls } from "../live-calls";
import { CalendarSurface } from "./CalendarSurface";
import { ScrollFadeArea } from "./ScrollFadeArea";
import { TodayCallRow, TodayMeetingRow } from "./TodayRows";
import { TodaySection } from "./TodaySection";
import { meetingRowBudget, todaysMeetings } from "./today";
import { rowId, useFreshRows } from "./use-fresh-rows";

/**
 * Stands for the height of a row until one has been measured, and whenever there is none to
 * measure.
 */
const firstRowPx = 64;

type Props = {
  items: readonly AgendaItem[];
  /** Shows the whole of today. */
  onMoreToday: () => void;
  /** While the calendar doesn't stand beside the panel. */
  onOpenCalendar?: () => void;
  className?: string;
};

/** What is on now, what comes today, and who waits for an answer. */
export function TodayPanel({ items, onMoreToday, onOpenCalendar, className }: Props) {
  const translate = useTranslate();
  const panel = useRef<HTMLDivElement>(null);
  // While this is 0 the budget still comes to one row, so the first meeting is drawn and can be
  // measured.
  const panelPx = useSize(panel)?.height ?? 0;
  const calls = useLiveCalls();
  return (
    <div ref={panel} className={cn("flex min-h-0 flex-col gap-3 overflow-y-auto", className)}>
      <TodayHeader />
      <TodaySection
        title={translate("ulmera.hub.home.now")}
        icon={<PhoneCall />}
        count={calls.length}
        isUrgent
      >
        {calls.map((call) => (
          <TodayCallRow key={call.callId} call={call} />
        ))}
      </TodaySection>
      <Meetings {...{ items, panelPx, onMoreToday, onOpenCalendar }} />
      <Notifications />
    </div>
  );
}

function TodayHeader() {
  const greeting = useGreeting();
  // The language of the greeting is that of the day.
  const day = formatLongEventDay(useValue(minuteClock));
  return (
    <header className="shrink-0 px-2">
      <h2 className="font-bold font-title text-xl leading-7 tracking-tight">{greeting}</h2>
      <p className="text-muted-foreground text-sm">{day}</p>
    </header>
  );
}

type MeetingsProps = Pick<Props, "items" | "onMoreToday" | "onOpenCalendar"> & {
  /** The height of the panel, 0 before it is known. */
  panelPx: number;
};

/**
 * Works in two passes: the first row is drawn with an assumed height, then its real height decides
 * how many more fit. The count in the title is that of all meetings, not of those shown.
 */
function Meetings({ items, panelPx, onMoreToday, onOpenCalendar }: MeetingsProps) {
  const translate = useTranslate();
  // The clock is read inside the derivation, so a meeting that has ended leaves the list though no
  // new items have come.
  const meetings = useDerived(() => todaysMeetings(items, minuteClock.get()), [items], isSameList);
  // Until the agenda has loaded, the text about having no meetings keeps its place but stays
  // invisible: nothing is claimed too early, and the sections below don't jump when it appears.
  const isKnown = useValue(agendaLoaded);
  const firstRow = useRef<HTMLDivElement>(null);
  const [rowPx, setRowPx] = useState(firstRowPx);
  // The height of a row follows the size of the text, and that changes the panel too.
  useLayoutEffect(() => {
    // With no row on the page, or one without height, the assumed height is taken. That also keeps
    // a zero out of the division in meetingRowBudget.
    if (panelPx > 0) setRowPx(firstRow.current?.offsetHeight || firstRowPx);
  }, [panelPx]);
  // A panel of 900px with rows of 56px gives floor((405 - 72) / 56) = 5, so of 8 meetings 5 are
  // shown and 3 are left for the button.
  const shown = meetings.slice(0, meetingRowBudget(panelPx, rowPx));
  const left = meetings.length - shown.length;
  return (
    <TodaySection
      title={translate("ulmera.hub.home.meetings")}
      icon={<Calendar />}
      count={meetings.length}
      isAlwaysShown
      action={
        onOpenCalendar && (
          <span className="relative flex">
            <CalendarSurface place="button" />
            <Button variant="soft" size="xs" onClick={onOpenCalendar} className="relative">
              <CalendarDays />
              {translate("ulmera.hub.home.calendar")}
            </Button>
          </span>
        )
      }
    >
      {shown.map((item, at) => (
        <TodayMeetingRow
          key={`${eventIdOf(item)}:${item.occursAtMs}`}
          ref={at === 0 ? firstRow : undefined}
          item={item}
        />
      ))}
      {left > 0 && (
        <Button variant="link" className="my-1 ml-[4.25rem] text-sm" onClick={onMoreToday}>
          {translate("ulmera.hub.home.moreToday", { count: left })}
        </Button>
      )}
      {meetings.length === 0 && (
        <p className={cn("px-2 text-muted-foreground text-sm", !isKnown && "invisible")}>
          {translate("ulmera.hub.home.noMeetingsToday")}
        </p>
      )}
    </TodaySection>
  );
}

/**
 * Shows invites above missed activity in one scrolling list. The notice about new rows only
 * scrolls up; ScrollFadeArea then reports the top through onTopReached, and showQueued highlights
 * the waiting rows and empties the queue.
 */
function Notifications() {
  const translate = useTranslate();
  const pending = useInviteNotifications();
  const missed = useUnreadActivityNotifications();
  const isKnown = useValue(ulmera().stores.loadedLists).notifications;
  // Shared by three: ScrollFadeArea attaches it, useFreshRows reads the scroll position from it,
  // and the notice scrolls it to the top.
  const list = useRef<HTMLDivElement>(null);
  // Must stay the same array while neither source changes, since useFreshRows compares the rows
  // anew for each array it is given.
  const rows = useMemo(() => [...pending, ...missed], [pending, missed]);
  // Stands before the early return, as hooks must run in the same order at each render. It thereby
  // also sees the empty list, so that the first row to arrive in it can be pointed out.
  const { fresh, queuedCount, showQueued } = useFreshRows(rows, list);
  if (rows.length === 0) {
    return (
      <p
        className={cn(
          "flex items-center gap-2 px-2 text-muted-foreground text-sm",
          !isKnown && "invisible",
        )}
      >
        <Check aria-hidden="true" className="size-4 stroke-2 text-success-text" />
        {translate("ulmera.hub.home.summary.allClear")}
      </p>
    );
  }
  // Only missed rows are given a way to be deleted; invites are drawn without one. The mark for
  // fresh rows is undefined rather than false, because React would write false out as an
  // attribute, and the style asks only whether the attribute is there.
  const draw = (row: NotificationRow, onDelete?: typeof deleteNotification) => (
    <div
      key={rowId(row)}
      data-fresh={fresh.has(rowId(row)) || undefined}
      className="rounded-xl transition-colors duration-300 data-fresh:bg-accent/12"
    >
      <NotificationItem row={row} onDelete={onDelete} />
    </div>
  );
  return (
    <ScrollFadeArea
      list={list}
      className="min-h-56 flex-1"
      onTopReached={showQueued}
      topNotice={
        queuedCount > 0 && (
          <button
            type="button"
            onClick={() => list.current?.scrollTo({ top: 0, behavior: smoothScroll() })}
            className={cn(
              "-translate-x-1/2 absolute top-2 left-1/2 flex h-7 items-center gap-1.5 whitespace-nowrap rounded-full bg-accent px-3 font-semibold text-accent-foreground text-xs shadow-popup",
              focusRing,
            )}
          >
            <ArrowUp aria-hidden="true" className="size-3.5 stroke-2" />
            {translate("ulmera.hub.home.newCount", { count: queuedCount })}
          </button>
        )
      }
    >
      <div className="flex flex-col gap-3 pb-4">
        <TodaySection
          title={translate("ulmera.left.notifications.sections.pending")}
          icon={<Mail />}
          count={pending.length}
          isUrgent
        >
          {pending.map((row) => draw(row))}
        </TodaySection>
        <TodaySection
          title={translate("ulmera.hub.home.missed")}
          icon={<Bell />}
          count={missed.length}
        >
          {missed.map((row) => draw(row, deleteNotification))}
        </TodaySection>
      </div>
    </ScrollFadeArea>
  );
}
