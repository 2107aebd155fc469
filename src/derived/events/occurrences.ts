import type { CallParticipant } from "@proto/ulmera/v1/domain/call_pb";
import type { AgendaItem } from "@proto/ulmera/v1/rpc/event_pb";
import { dayMs } from "@/lib/durations";
import { uuidToString } from "@/schema/ids";
import { type RecordsById, recordOf } from "@/text/records";

/** When an event takes place, in epoch milliseconds. */
export type Occurrence = { readonly startMs: number; readonly endMs: number };

/** It takes a whole day or more: its hours would say nothing. */
export const isAllDay = ({ startMs, endMs }: Occurrence): boolean => endMs - startMs >= dayMs;

export const eventIdOf = ({ event }: AgendaItem): string | null => uuidToString(event?.id);

export const occurrenceOf = ({ occursAtMs, endsAtMs }: AgendaItem): Occurrence => ({
  startMs: Number(occursAtMs),
  endMs: Number(endsAtMs),
});

/** Those that start within the range; its end is the first moment outside. */
export const occurrencesInRange = (
  items: readonly AgendaItem[],
  fromMs: number,
  toMs: number,
): AgendaItem[] =>
  items.filter((item) => eventIdOf(item) && item.occursAtMs >= fromMs && item.occursAtMs < toMs);

/** One occurrence of each event: its first with the earliest in front, or its last with the latest. */
export function dedupeOccurrences(
  items: readonly AgendaItem[],
  which: "earliest" | "latest",
): AgendaItem[] {
  const sign = which === "earliest" ? 1 : -1;
  const compare = (a: AgendaItem, b: AgendaItem) => sign * Number(a.occursAtMs - b.occursAtMs);
  const byEvent = new Map<string, AgendaItem>();
  for (const item of items) {
    const id = eventIdOf(item);
    const known = id ? byEvent.get(id) : undefined;
    if (id && (!known || compare(item, known) < 0)) byEvent.set(id, item);
  }
  return [...byEvent.values()].sort(compare);
}

export const occurrenceEventIds = (items: readonly AgendaItem[]): ReadonlySet<string> =>
  new Set(items.flatMap((item) => eventIdOf(item) ?? []));

/** The running or the next occurrence of an event. */
export function nextOccurrenceOf(
  items: readonly AgendaItem[],
  eventId: string,
  nowMs: number,
): AgendaItem | undefined {
  const left = items.filter((item) => eventIdOf(item) === eventId && item.endsAtMs > nowMs);
  return dedupeOccurrences(left, "earliest")[0];
}

type Participants = RecordsById<readonly CallParticipant[]>;

/** A meeting lasts until its end, and after it for as long as somebody is still in its call. */
export function isOccurrenceLive(
  { event, occursAtMs, endsAtMs }: AgendaItem,
  nowMs: number,
  callParticipants: Participants,
): boolean {
  if (occursAtMs > nowMs) return false;
  return endsAtMs > nowMs || hasStayed(callParticipants, uuidToString(event?.callId), endsAtMs);
}

export const hasPeople = (callParticipants: Participants, callId: string | null): boolean =>
  (recordOf(callParticipants, callId)?.length ?? 0) > 0;

/**
 * Whether somebody who came before the end is still in the call. Whoever comes later has another one:
 * the room is that of the chat, also next week.
 */
export const hasStayed = (
  callParticipants: Participants,
  callId: string | null,
  endMs: number | bigint,
): boolean =>
  recordOf(callParticipants, callId)?.some(({ joinedAtMs }) => joinedAtMs < endMs) ?? false;
