import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import type { ChatEvent } from "@proto/ulmera/v1/domain/event_pb";
import type { EventFields } from "@/client/zones/events-zone";
import {
  EVENT_REPEAT_PRESETS,
  type RepeatPresetId,
  repeatPresetId,
} from "@/derived/events/repeat-presets";
import { clamp } from "@/lib/clamp";
import { uuidToString } from "@/schema/ids";
import { type Moment, momentAt, timeOf } from "@/widgets/moment/moment";

export const EVENT_TITLE_MAX = 200;
export const EVENT_DESCRIPTION_MAX = 4096;
export const EVENT_DURATION_PRESETS: readonly number[] = [15, 30, 45, 60, 90, 120, 180, 240];
/** A rule that none of the presets stands for: it stays as it is. */
export const EVENT_REPEAT_CUSTOM = "custom";

export type RepeatChoice = RepeatPresetId | typeof EVENT_REPEAT_CUSTOM;

export type EventDraft = {
  readonly title: string;
  readonly description: string;
  readonly moment: Moment;
  readonly durationMin: number;
  readonly repeat: RepeatChoice;
};

export const repeatOf = (event: ChatEvent | undefined): RepeatChoice =>
  repeatPresetId(event?.rrule) ?? EVENT_REPEAT_CUSTOM;

export const localTimeZone = (): string =>
  Intl.DateTimeFormat().resolvedOptions().timeZone || "UTC";

/** When the draft begins. Where nobody touched day and time, that is the event's very moment. */
export function startOfDraft({ moment }: EventDraft, event: ChatEvent | undefined): number {
  const chosen = timeOf(moment);
  if (!event) return chosen;
  const current = Number(event.startsAtMs);
  return chosen === timeOf(momentAt(current)) ? current : chosen;
}

/** What is past can't be planned; an event that has begun may keep its start. */
export function isStartAllowed(startMs: number, event: ChatEvent | undefined, now: number) {
  return startMs > now || (event !== undefined && startMs === Number(event.startsAtMs));
}

export function fieldsOfDraft(
  draft: EventDraft,
  event: ChatEvent | undefined,
  chat: Chat | undefined,
): EventFields {
  const startsAtMs = startOfDraft(draft, event);
  const rrule = EVENT_REPEAT_PRESETS.find(({ id }) => id === draft.repeat)?.rrule;
  const callId = uuidToString(chat?.callId);
  // In another zone the days of a series would be others: only who sets the time brings their own.
  const isTimeKept =
    event !== undefined &&
    startsAtMs === Number(event.startsAtMs) &&
    draft.repeat === repeatOf(event);
  return {
    eventId: uuidToString(event?.id),
    title: draft.title,
    description: draft.description,
    startsAtMs,
    durationMin: clamp(Math.round(draft.durationMin) || 60, 1, 1440),
    rrule,
    timezone: (isTimeKept && event.timezone) || localTimeZone(),
    ...(callId ? { callId } : { clearCall: true }),
  };
}
