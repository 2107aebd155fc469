import type { AgendaItem } from "@proto/ulmera/v1/rpc/event_pb";
import { eventStartsLabel, formatTimeRange } from "@/derived/events/event-texts";
import { startOfDay } from "@/text/dates";

/** "09:00–10:00", or that it takes the whole day; "Mon, 09:00–10:00" when that isn't today. */
export function meetingTime(item: AgendaItem, nowMs: number): string {
  const startMs = Number(item.occursAtMs);
  const time = formatTimeRange(startMs, Number(item.endsAtMs));
  const isToday = startOfDay(new Date(startMs)) === startOfDay(new Date(nowMs));
  return isToday ? time : `${eventStartsLabel(item, nowMs)}, ${time}`;
}
