import type { AgendaItem } from "@proto/ulmera/v1/rpc/event_pb";
import { formatTimeRange } from "@/derived/events/event-texts";
import { translate } from "@/i18n/i18n";

const allDayMinutes = 24 * 60;

export const isAllDay = ({ event }: AgendaItem): boolean =>
  (event?.durationMin ?? 0) >= allDayMinutes;

/** "09:00–10:00", or that it takes the whole day. */
export const meetingTime = (item: AgendaItem): string =>
  isAllDay(item)
    ? translate("ulmera.hub.cal.allDay")
    : formatTimeRange(Number(item.occursAtMs), Number(item.endsAtMs));
