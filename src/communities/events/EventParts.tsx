/*
 * Renders the small pieces from which views of an event are put together: its date, time, state,
 * repetition, picture and the button to join its call. The pieces hold no state of their own; they
 * turn plain values such as epoch milliseconds or a rule into text through shared formatters.
 * Where something can't be shown or done yet, the piece renders nothing, so callers needn't check
 * first.
 */
import { Repeat } from "lucide-react";
import {
  formatClockTime,
  formatEventDay,
  formatTileMonth,
  formatTimeRange,
  liveLeftLabel,
  startsSoonLabel,
} from "@/derived/events/event-texts";
import type { Occurrence } from "@/derived/events/occurrences";
import { recurrenceKey } from "@/derived/events/repeat-presets";
import { useLanguage, useTranslate } from "@/i18n/i18n";
import { joinCall } from "@/shell/requests/calls";
import { useTaken } from "@/shell/requests/request";
import { Button } from "@/ui/controls/Button";
import { useMediaUrl } from "@/ui/peer/peer-world";
import { LiveDot } from "./LiveDot";

/** The day of an event as a leaf of a calendar. */
export function EventDateTile({ atMs }: { atMs: number }) {
  // Called only to redraw when the language changes: the formatters get no language passed in, so
  // nothing else here would notice.
  useLanguage();
  return (
    <span className="flex size-12 shrink-0 flex-col items-center justify-center rounded-xl bg-tint-hover">
      <span className="font-bold text-2xs text-accent tracking-wider">{formatTileMonth(atMs)}</span>
      <span className="font-bold font-title text-lg leading-5 tabular-nums">
        {new Date(atMs).getDate()}
      </span>
    </span>
  );
}

/**
 * The day is that of the start alone: an event from 23:00 to 01:00 stands under its first day.
 * Without an end only the clock time of the start follows.
 */
export function EventDateLine({ startMs, endMs }: { startMs: number; endMs?: number }) {
  useLanguage();
  const time = endMs === undefined ? formatClockTime(startMs) : formatTimeRange(startMs, endMs);
  return <span className="tabular-nums">{`${formatEventDay(startMs)} · ${time}`}</span>;
}

/**
 * The caller passes now and isLive, so the label agrees with whatever else it draws for the same
 * moment.
 */
type LiveLabelProps = Occurrence & { now: number; isLive: boolean };

/** How long a running event still lasts, or that one is about to begin. */
export function EventLiveLabel({ now, isLive, ...occurrence }: LiveLabelProps) {
  useLanguage();
  // Nothing here checks that the start is near; the caller must show this label only when it is.
  if (!isLive) return startsSoonLabel(occurrence.startMs, now);
  return (
    <span className="flex items-center gap-2 font-semibold text-success-text">
      <LiveDot className="ml-0.75 size-1.5 ring-3" />
      {liveLeftLabel(occurrence, now)}
    </span>
  );
}

export function EventRecurrenceLabel({ rrule }: { rrule: string }) {
  const translate = useTranslate();
  return (
    <span className="flex items-center gap-1.5">
      <Repeat aria-hidden="true" className="size-3 stroke-2" />
      {translate(recurrenceKey(rrule))}
    </span>
  );
}

/** The picture that an event was given; nothing until it can be shown. */
export function EventCover({ coverFileId }: { coverFileId: string | null }) {
  // The alternative text is empty because the picture is decoration, which screen readers then
  // skip.
  const url = useMediaUrl(coverFileId);
  return url ? <img src={url} alt="" className="max-h-44 w-full object-cover" /> : null;
}

/** Nothing while there are no calls to join. */
export function EventJoinCallButton({ chatId }: { chatId: string }) {
  const translate = useTranslate();
  const join = useTaken(joinCall);
  return (
    join && (
      <Button variant="success" className="w-full" onClick={() => join({ chatId })}>
        {translate("ulmera.events.card.join")}
      </Button>
    )
  );
}
