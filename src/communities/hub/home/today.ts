import type { AgendaItem } from "@proto/ulmera/v1/rpc/event_pb";
import { midnightAfter } from "@/derived/events/calendar-view";

/** How much of the panel meetings may take: a part of its height, less what stands around them. */
const meetingsPart = 0.45;
const aroundMeetingsPx = 72;

/** What is still to come today, or on now; today ends with the next local midnight. */
export function todaysMeetings(items: readonly AgendaItem[], nowMs: number): AgendaItem[] {
  const endOfDay = midnightAfter(new Date(nowMs), 1).getTime();
  return items
    .filter(({ occursAtMs, endsAtMs }) => endsAtMs > nowMs && occursAtMs < endOfDay)
    .sort((a, b) => Number(a.occursAtMs - b.occursAtMs));
}

/** How many meetings fit. */
export const meetingRowBudget = (panelPx: number, rowPx: number): number =>
  Math.max(1, Math.floor((panelPx * meetingsPart - aroundMeetingsPx) / rowPx));

type Stamped = { readonly id: string; readonly updatedAtMs: bigint };

/** Remembers what was there, so that what comes or changes later can be pointed out. */
export class SeenRows {
  #seen: Map<string, bigint> | null = null;
  readonly #sinceMs: number;

  /**
   * What is older than this was there before, however late it is loaded. It only counts until there is
   * something to compare with: the device's clock may be ahead of the service's.
   */
  constructor(sinceMs: number) {
    this.#sinceMs = sinceMs;
  }

  /** Those that are new or changed since the last time; none the first time. */
  freshAmong(rows: readonly Stamped[]): string[] {
    const before = this.#seen;
    this.#seen = new Map([
      ...(before ?? []),
      ...rows.map(({ id, updatedAtMs }) => [id, updatedAtMs] as const),
    ]);
    if (!before) return [];
    const times = [...before.values()];
    const isLater = (time: bigint) =>
      times.length === 0 ? time >= this.#sinceMs : times.every((known) => known <= time);
    return rows
      .filter(({ updatedAtMs }) => isLater(updatedAtMs))
      .filter(({ id, updatedAtMs }) => id !== "" && (before.get(id) ?? -1n) < updatedAtMs)
      .map(({ id }) => id);
  }
}
