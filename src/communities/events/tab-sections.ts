import type { AgendaItem } from "@proto/ulmera/v1/rpc/event_pb";
import {
  dedupeOccurrences,
  isOccurrenceLive,
  occurrenceEventIds,
  occurrencesInRange,
} from "@/derived/events/occurrences";
import { dayMs } from "@/lib/durations";
import { uuidToString } from "@/schema/ids";

/** How far the lists reach to both sides, and how much further back each press goes. */
export const EVENTS_WINDOW_MS = 30 * dayMs;

export const ofChat = (items: readonly AgendaItem[], chatId: string): AgendaItem[] =>
  items.filter(({ event }) => uuidToString(event?.chatId) === chatId);

const without = (items: readonly AgendaItem[], others: readonly AgendaItem[]): AgendaItem[] => {
  const known = occurrenceEventIds(others);
  return items.filter(({ event }) => !known.has(uuidToString(event?.id) ?? ""));
};

/** Adds the past occurrences of a further window, of events that aren't among the earlier ones. */
export function withEarlier(
  earlier: readonly AgendaItem[],
  found: readonly AgendaItem[],
  now: number,
): AgendaItem[] {
  const ended = found.filter(({ endsAtMs }) => endsAtMs <= now);
  return [...earlier, ...without(dedupeOccurrences(ended, "latest"), earlier)];
}

type CallParticipants = Parameters<typeof isOccurrenceLive>[2];

/** Each event once: with what is on or comes next, else with its last occurrence. */
export function eventSections(
  items: readonly AgendaItem[],
  earlier: readonly AgendaItem[],
  now: number,
  callParticipants: CallParticipants,
) {
  const isLeft = (item: AgendaItem) =>
    item.endsAtMs > now || isOccurrenceLive(item, now, callParticipants);
  const recent = occurrencesInRange(items, now - EVENTS_WINDOW_MS, now);
  const next = occurrencesInRange(items, now, now + EVENTS_WINDOW_MS);
  const upcoming = dedupeOccurrences([...recent, ...next].filter(isLeft), "earliest");
  const ended = recent.filter((item) => !isLeft(item));
  const past = without(dedupeOccurrences(ended, "latest"), upcoming);
  const older = without(earlier, [...upcoming, ...past]);
  return { upcoming, past: dedupeOccurrences([...past, ...older], "latest") };
}
