import { create } from "@bufbuild/protobuf";
import type { Activity } from "@proto/ulmera/v1/domain/activity_pb";
import { type Presence, PresenceSchema } from "@proto/ulmera/v1/events/ephemeral_pb";
import { areInOneCall } from "../calls/roster";
import { isGuest } from "../chats/access";
import type { Engine } from "../core/engine";
import { idOf } from "../core/ids";
import { allows, hasBlocked } from "../people/privacy";

export const presenceLayout = `
  CREATE TABLE last_seen (user TEXT PRIMARY KEY, atMs INTEGER) WITHOUT ROWID;
`;

/** Pages that reload or come back to the front open their next stream within this time. */
const LINGER_MS = 10_000;

/** `until`: when the last stream ended; without it one is open. */
type Present = { until?: number; stopWaiting?: () => void; activities?: Activity[] };

/**
 * Who is there: away → online (a stream opens) → lingering (the last one ended) → away, or online
 * again without anybody noticing.
 */
export class Presences {
  readonly #engine: Engine;
  readonly #onChange: (userId: string) => void;
  readonly #present = new Map<string, Present>();

  constructor(engine: Engine, onChange: (userId: string) => void) {
    this.#engine = engine;
    this.#onChange = onChange;
  }

  /** The person's first stream opened. */
  arrived(userId: string): void {
    const before = this.#present.get(userId);
    before?.stopWaiting?.();
    this.#present.set(userId, { activities: before?.activities });
    if (before) return;
    // Should the process die, this is the last that is known.
    this.#remember(userId, this.#engine.clock.now());
    this.#onChange(userId);
  }

  /** The person's last stream ended. */
  left(userId: string): void {
    const { clock } = this.#engine;
    const until = clock.now();
    const stopWaiting = clock.after(LINGER_MS, () => {
      this.#present.delete(userId);
      this.#remember(userId, until);
      this.#onChange(userId);
    });
    const { activities } = this.#present.get(userId) ?? {};
    this.#present.set(userId, { until, stopWaiting, activities });
  }

  /** What somebody who is there does now, in place of what they did. */
  does(userId: string, activities: Activity[]): void {
    const present = this.#present.get(userId);
    if (present) this.#present.set(userId, { ...present, activities });
  }

  stop(): void {
    for (const [userId, { until, stopWaiting }] of this.#present) {
      stopWaiting?.();
      this.#remember(userId, until ?? this.#engine.clock.now());
    }
    this.#present.clear();
  }

  /** What one person may know of others. */
  shownTo(viewerId: string, userIds: readonly string[]): Presence[] {
    return userIds.map((id) => {
      const presence = create(PresenceSchema, { userId: idOf(id) });
      if (!this.#isShown(id, viewerId)) return presence;
      const present = this.#present.get(id);
      if (present) return { ...presence, isOnline: true, activities: present.activities ?? [] };
      const seen = this.#engine.database.one<{ atMs: number }>(
        "SELECT atMs FROM last_seen WHERE user = ?",
        id,
      );
      return { ...presence, lastSeenAtMs: seen && BigInt(seen.atMs) };
    });
  }

  #isShown(userId: string, viewerId: string): boolean {
    if (userId === viewerId) return true;
    return this.#engine.look(
      (tx) =>
        !hasBlocked(tx, userId, viewerId) &&
        allows(tx, userId, "privacyPresence", viewerId) &&
        (!isGuest(tx, viewerId) || areInOneCall(tx, userId, viewerId)),
    );
  }

  #remember(userId: string, atMs: number): void {
    const sql = "INSERT OR REPLACE INTO last_seen (user, atMs) VALUES (?, ?)";
    try {
      this.#engine.database.run(sql, userId, atMs);
    } catch (error) {
      console.error(error); // Nobody's connection fails because this can't be written down.
    }
  }
}
