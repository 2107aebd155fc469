import type { AgendaItem } from "@proto/ulmera/v1/rpc/event_pb";
import { type UlmeraClient, ulmeraOrNull } from "@/client/current-client";
import { dayMs, hourMs } from "@/lib/durations";
import { isSameList } from "@/lib/same";
import { derived } from "@/lib/store/derived";
import { minuteClock } from "@/lib/store/minute-clock";
import { unwatched } from "@/lib/store/reading";
import { ValueStore } from "@/lib/store/value-store";
import { uuidToString } from "@/schema/ids";
import { pageLog } from "@/telemetry/page-log";
import { calendarRange, calendarView } from "./calendar-view";
import { agendaFacts, fingerprintOf, withEventsOf } from "./fingerprint";

/**
 * What happens in all chats of the user, from 30 days back to 30 days ahead. The service works out
 * the occurrences; they are loaded anew when something changes that decides about them, and when
 * they are 6 hours old. A calendar that shows another time has one more window of its own.
 */
export type AgendaRange = { readonly fromMs: number; readonly toMs: number };
export type AgendaWindow = AgendaRange & { readonly items: readonly AgendaItem[] };

const reachMs = 30 * dayMs;
const changeDelayMs = 250;
const staleAfterMs = 6 * hourMs;
const nothing: readonly AgendaItem[] = [];

const loaded = new ValueStore(nothing);
/** A load has succeeded for the signed-in user. */
export const agendaLoaded = new ValueStore(false);
/** The chats in which the user may plan events. */
export const agendaManageableChatIds = new ValueStore<ReadonlySet<string> | null>(null);
export const agendaRange = new ValueStore<AgendaRange | null>(null);
/** Grows with every load that succeeds; never reset. */
export const agendaGeneration = new ValueStore(0);
/** What the calendar shows, when that lies outside of the agenda. */
export const calendarWindow = new ValueStore<AgendaWindow | null>(null);

/** The client that the agenda belongs to. */
let attached: UlmeraClient | null = null;
let loadToken = 0;
let fingerprint: string | null = null;
let loadedAt = 0;

const refreshed = new WeakMap<AgendaItem, AgendaItem>();

/** Occurrences with their events as they are now, without those of deleted events. */
function withCurrentEvents(items: readonly AgendaItem[]): readonly AgendaItem[] {
  const events = ulmeraOrNull()?.stores.events;
  return items.flatMap((item) => {
    const event = events?.get(uuidToString(item.event?.id) ?? "");
    if (!event) return [];
    const last = refreshed.get(item) ?? item;
    if (last.event === event) return last;
    const current = { ...item, event };
    refreshed.set(item, current);
    return current;
  });
}

/** Every occurrence that is loaded; one stays the same object until its event changes. */
export const agendaItems = derived(() => withCurrentEvents(loaded.get()), isSameList);

export const calendarWindowItems = derived(() => {
  const window = calendarWindow.get();
  return window && { ...window, items: withCurrentEvents(window.items) };
});

export async function loadAgenda(client: UlmeraClient): Promise<void> {
  const token = ++loadToken;
  const now = Date.now();
  const range = { fromMs: now - reachMs, toMs: now + reachMs };
  // What changes while the answer is on its way may be missing in it, and asks for the next load.
  const facts = agendaFacts(client.stores);
  try {
    const { items, manageableChatIds } = await client.events.getAgenda(range.fromMs, range.toMs);
    if (attached !== client || token !== loadToken) return;
    fingerprint = fingerprintOf(withEventsOf(facts, items));
    loadedAt = Date.now();
    loaded.set(items);
    agendaManageableChatIds.set(new Set(manageableChatIds));
    agendaRange.set(range);
    agendaLoaded.set(true);
    agendaGeneration.set(agendaGeneration.get() + 1);
  } catch (error) {
    if (attached === client) {
      pageLog("web", "error", "[agenda] load failed", { err: String(error) });
    }
  }
}

export const reloadAgenda = async (): Promise<void> => {
  if (attached) await loadAgenda(attached);
};

/** The occurrences of any time, asked for once. */
export async function fetchAgendaRange(
  fromMs: number,
  toMs: number,
): Promise<readonly AgendaItem[]> {
  if (!attached) return nothing;
  const { items } = await attached.events.getAgenda(fromMs, toMs);
  return unwatched(() => withCurrentEvents(items));
}

export function agendaCovers(fromMs: number, toMs: number): boolean {
  const range = agendaRange.get();
  return range !== null && fromMs >= range.fromMs && toMs <= range.toMs;
}

async function loadCalendarWindow(client: UlmeraClient): Promise<void> {
  const shownRange = () => {
    const { anchor, view } = calendarView.get();
    return calendarRange(anchor, view);
  };
  const { fromMs, toMs } = shownRange();
  if (agendaCovers(fromMs, toMs)) {
    calendarWindow.set(null);
    return;
  }
  try {
    const { items } = await client.events.getAgenda(fromMs, toMs);
    const shown = shownRange();
    if (attached !== client || shown.fromMs !== fromMs || shown.toMs !== toMs) return;
    calendarWindow.set({ fromMs, toMs, items });
  } catch (error) {
    if (attached === client) {
      pageLog("web", "error", "[agenda] window load failed", { err: String(error) });
    }
  }
}

/** Keeps the agenda of a signed-in user up to date. */
export function startAgendaSync(client: UlmeraClient): () => void {
  const { stores } = client;
  attached = client;
  fingerprint = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const compare = () => {
    timer = undefined;
    if (fingerprintOf(agendaFacts(stores)) !== fingerprint) void loadAgenda(client);
  };
  // Later changes don't push it back.
  const changed = () => {
    timer ??= setTimeout(compare, changeDelayMs);
  };
  const { events, myRsvps, eventRsvps, chats, chatMe, chatRoles } = stores;
  const tables = [events, myRsvps, eventRsvps, chats, chatMe, chatRoles];
  const ends = [
    ...tables.map((table) => table.listen(changed)),
    // Who starts without a network has no agenda yet, and perhaps nothing else changes.
    stores.connection.listen(() => {
      if (!agendaLoaded.get()) changed();
    }),
    minuteClock.listen((now) => {
      if (loadedAt > 0 && now - loadedAt > staleAfterMs) void loadAgenda(client);
    }),
    calendarView.listen(() => void loadCalendarWindow(client)),
    agendaGeneration.listen(() => void loadCalendarWindow(client)),
  ];
  changed();
  return () => {
    for (const end of ends) end();
    clearTimeout(timer);
    if (attached !== client) return;
    attached = null;
    loadToken++;
    fingerprint = null;
    loadedAt = 0;
    loaded.set(nothing);
    agendaManageableChatIds.set(null);
    agendaLoaded.set(false);
    agendaRange.set(null);
    calendarWindow.set(null);
  };
}
