import type { DueJob } from "../core/due-work";
import type { Engine } from "../core/engine";
import { idText } from "../core/ids";
import type { AccessTokens } from "../identity/tokens";
import type { MediaRooms } from "./media-rooms";
import { leaveCall, requireCall } from "./roster";
import { seatOf } from "./seats";

const PACE_MS = 5000;
/** A page that reloads is back within this time, and finds its call. */
const PATIENCE_MS = 15_000;

/**
 * Takes those out of calls whose pages are gone, and at once those who were signed out there. After a
 * start of the service their time begins anew.
 */
export function absentees(engine: Engine, rooms: MediaRooms, tokens: AccessTokens): DueJob {
  const { tables, clock } = engine;
  const startedAt = clock.now();
  let nextCheck: number | null = null;
  return {
    next() {
      if (tables.callParticipants.count("1 = 1") === 0) nextCheck = null;
      else nextCheck ??= clock.now() + PACE_MS;
      return nextCheck;
    },
    run(now) {
      nextCheck = now + PACE_MS;
      for (const { callId, userId } of tables.callParticipants.where("1 = 1")) {
        const [call, user] = [idText(callId), idText(userId)];
        const { session = "", seenAtMs = 0 } = seatOf(engine, call, user) ?? {};
        const isGone =
          !rooms.seatOf(call, user) && now - Math.max(seenAtMs, startedAt) >= PATIENCE_MS;
        if (!isGone && !tokens.isRevoked(session)) continue;
        engine.transact((tx) => leaveCall(tx, requireCall(tx, callId), user));
      }
    },
  };
}
