/*
 * Works out which event is on in each chat, from the agenda's items, the minute clock and the
 * participants of calls. The map is built anew on every run, and areSame then compares it with the
 * previous one by content rather than by identity. Without a client the map is empty.
 */
import { ulmeraOrNull } from "@/client/current-client";
import { isSameRecord } from "@/lib/same";
import { derived } from "@/lib/store/derived";
import { minuteClock } from "@/lib/store/minute-clock";
import { uuidToString } from "@/schema/ids";
import { agendaItems } from "./agenda";
import { isOccurrenceLive } from "./occurrences";

export type LiveEvent = {
  readonly eventId: string;
  readonly title: string;
  readonly callId: string | null;
};

type LiveEvents = ReadonlyMap<string, LiveEvent>;

/**
 * With equal sizes it is enough to look up the chats of the new map: one that had gone would leave
 * another without a counterpart.
 */
const areSame = (before: LiveEvents, now: LiveEvents): boolean =>
  before.size === now.size &&
  [...now].every(([chatId, event]) => {
    const last = before.get(chatId);
    return last !== undefined && isSameRecord(last, event);
  });

/** By chat: the event that is on there now. */
export const liveEventByChatStore = derived<LiveEvents>(() => {
  const live = new Map<string, LiveEvent>();
  const stores = ulmeraOrNull()?.stores;
  if (!stores) return live;
  const now = minuteClock.get();
  for (const item of agendaItems.get()) {
    const { event } = item;
    const [chatId, eventId] = [uuidToString(event?.chatId), uuidToString(event?.id)];
    // The first live item of a chat wins, so the order of the agenda's items decides between
    // events that overlap.
    if (!event || !chatId || !eventId || live.has(chatId)) continue;
    if (!isOccurrenceLive(item, now, stores.callParticipants)) continue;
    live.set(chatId, { eventId, title: event.title, callId: uuidToString(event.callId) });
  }
  return live;
}, areSame);
