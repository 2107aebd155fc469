import type { DueJob } from "../core/due-work";
import type { Engine } from "../core/engine";
import { idText } from "../core/ids";
import type { AccessTokens } from "../identity/tokens";
import type { MediaRooms } from "./media-rooms";
import { leaveCall, requireCall, sessionInCall } from "./roster";

const PACE_MS = 5000;
/** A page that reloads is back within this time, and finds its call. */
const PATIENCE_MS = 15_000;

/**
 * Takes those out of calls whose pages are gone, and at once those who were signed out there. After a
 * start of the service their time begins anew.
 */
export function absentees(engine: Engine, rooms: MediaRooms, tokens: AccessTokens): DueJob {
  const { tables, clock } = engine;
  const absentSince = new Map<string, number>();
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
        const key = `${call} ${user}`;
        const leave = () => {
          absentSince.delete(key);
          engine.transact((tx) => leaveCall(tx, requireCall(tx, callId), user));
        };
        if (tokens.isRevoked(sessionInCall(engine, call, user))) leave();
        else if (rooms.isPresent(call, user)) absentSince.delete(key);
        else if (!absentSince.has(key)) absentSince.set(key, now);
        else if (now - (absentSince.get(key) ?? now) >= PATIENCE_MS) leave();
      }
    },
  };
}
