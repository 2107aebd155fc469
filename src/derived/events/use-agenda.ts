import type { ChatEvent } from "@proto/ulmera/v1/domain/event_pb";
import type { AgendaItem } from "@proto/ulmera/v1/rpc/event_pb";
import { minuteMs } from "@/lib/durations";
import { isSameList, isSameRecord } from "@/lib/same";
import { useDerived, useValue } from "@/lib/store/hooks";
import { minuteClock } from "@/lib/store/minute-clock";
import { uuidToString } from "@/schema/ids";
import type { Maybe } from "@/text/records";
import {
  agendaCovers,
  agendaItems,
  agendaLoaded,
  calendarWindowItems,
  reloadAgenda,
} from "./agenda";
import { midnightAfter } from "./calendar-view";
import { nextOccurrenceOf, type Occurrence, occurrenceOf, occurrencesInRange } from "./occurrences";

const nothing: readonly AgendaItem[] = [];

/** The occurrences that a calendar shows. */
export const useAgendaRange = (fromMs: number, toMs: number): readonly AgendaItem[] =>
  useDerived(
    () => {
      if (agendaCovers(fromMs, toMs)) return occurrencesInRange(agendaItems.get(), fromMs, toMs);
      const window = calendarWindowItems.get();
      return window?.fromMs === fromMs && window.toMs === toMs ? window.items : nothing;
    },
    [fromMs, toMs],
    isSameList,
  );

/** What is on today and in the six days after it. */
export function useUpcomingAgenda() {
  const items = useDerived(
    () => {
      const now = new Date(minuteClock.get());
      const [today, end] = [midnightAfter(now, 0).getTime(), midnightAfter(now, 7).getTime()];
      return agendaItems
        .get()
        .filter(({ occursAtMs, endsAtMs }) => endsAtMs > today && occursAtMs < end);
    },
    [],
    isSameList,
  );
  return { items, isLoading: !useValue(agendaLoaded), refresh: reloadAgenda };
}

/** When the event itself takes place; of a series, where it begins. */
export function eventRange({ startsAtMs, durationMin }: ChatEvent): Occurrence {
  const startMs = Number(startsAtMs);
  return { startMs, endMs: startMs + durationMin * minuteMs };
}

/** The occurrence of an event that a screen should show: of a series the running or the next one. */
export function shownOccurrence(event: ChatEvent): Occurrence {
  const next =
    event.rrule &&
    nextOccurrenceOf(agendaItems.get(), uuidToString(event.id) ?? "", minuteClock.get());
  return next ? occurrenceOf(next) : eventRange(event);
}

export const useEventOccurrenceRange = (event: Maybe<ChatEvent>): Occurrence | null =>
  useDerived(
    () => (event ? shownOccurrence(event) : null),
    [event],
    (before, now) => before === now || (!!before && !!now && isSameRecord(before, now)),
  );
