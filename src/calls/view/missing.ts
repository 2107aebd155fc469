/** So long somebody may be gone before their place says so. */
export const RECONNECT_GRACE_MS = 2000;

/** By user: since when they have been missing. */
export type MissingSince = Map<string, number>;

/** Notes who is missing now, and tells who has been for long enough. */
export function trackMissingParticipants(
  missingSince: MissingSince,
  missingIds: readonly string[],
  now: number,
  graceMs = RECONNECT_GRACE_MS,
): string[] {
  const missing = new Set(missingIds);
  for (const id of [...missingSince.keys()]) if (!missing.has(id)) missingSince.delete(id);
  for (const id of missing) if (!missingSince.has(id)) missingSince.set(id, now);
  return missingIds.filter((id) => now - (missingSince.get(id) ?? now) >= graceMs);
}

/** In how many milliseconds the next one has been missing for long enough; undefined for none. */
export function nextReconnectDeadline(
  missingSince: MissingSince,
  now: number,
  graceMs = RECONNECT_GRACE_MS,
): number | undefined {
  const waits = [...missingSince.values()].map((since) => since + graceMs - now);
  const coming = waits.filter((ms) => ms > 0);
  return coming.length > 0 ? Math.min(...coming) : undefined;
}

/** Who was in the room of a call and is still in its roster, but fell out of the room. */
export class ReconnectTracker {
  readonly #missingSince: MissingSince = new Map();
  #seen = new Set<string>();
  #callId: string | null = null;

  update(
    callId: string | null,
    presentIds: readonly string[],
    rosterIds: readonly string[],
    now: number,
  ): { readonly missing: readonly string[]; readonly nextMs: number | undefined } {
    if (callId !== this.#callId) {
      this.#callId = callId;
      this.#seen = new Set();
      this.#missingSince.clear();
    }
    const present = new Set(presentIds);
    for (const id of present) this.#seen.add(id);
    // Whoever has never been there isn't waited for.
    const gone = rosterIds.filter((id) => !present.has(id) && this.#seen.has(id));
    const missing = trackMissingParticipants(this.#missingSince, gone, now);
    return { missing, nextMs: nextReconnectDeadline(this.#missingSince, now) };
  }
}
