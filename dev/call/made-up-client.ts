/*
 * Makes a client around an empty world and puts it into `clientAtom`, where the app looks for it.
 * A member that is defined here answers for itself, and any other name gives an idle zone whose
 * methods resolve to undefined. Roster changes go to the tables of the same world that the caller
 * gets back.
 */
import type { CallGrant } from "@proto/ulmera/v1/domain/call_pb";
import { clientAtom, type UlmeraClient } from "@/client/current-client";
import { World } from "@/client/world/world";
import { uuidToString } from "@/schema/ids";
import { stillStores } from "@/shell/testing/still-stores";

/** Operations that end at once and change nothing. */
const idleZone = () => new Proxy({}, { get: () => async () => {} });

/** A signed-in client without a service. What moderators do changes the roster. */
export function makeUpClient(selfId: string): World {
  const world = new World();
  world.selfId.set(selfId);
  world.isRestored.set(true);
  const { callParticipants } = world.tables;
  const manageParticipant = async (
    callId: string,
    userId: string,
    { grants, kick }: { grants?: CallGrant[]; kick?: boolean },
  ) => {
    const roster = callParticipants.get(callId) ?? [];
    // An empty list drops the entry when somebody is kicked. Otherwise new grants replace the old
    // ones, and missing grants leave them.
    const changed = roster.flatMap((entry) => {
      if (uuidToString(entry.userId) !== userId) return entry;
      return kick ? [] : { ...entry, grants: grants ?? entry.grants };
    });
    callParticipants.setKey(callId, changed);
  };
  const calls = new Proxy({ manageParticipant } as Record<string | symbol, unknown>, {
    get: (own, name) => own[name] ?? (async () => {}),
  });
  const client: Record<string | symbol, unknown> = {
    stores: stillStores(world),
    calls,
    guestMode: false,
    onSuperseded: () => () => {},
    withTelemetryContext: <Result>(_: object, work: () => Result) => work(),
  };
  const idle = new Map<string | symbol, object>();
  const complete = new Proxy(client, {
    get(own, name) {
      if (name in own) return own[name];
      // A zone is kept after its first use, so that repeated reads give the same object and hooks
      // that depend on it don't run again.
      const zone = idle.get(name) ?? idleZone();
      idle.set(name, zone);
      return zone;
    },
  });
  clientAtom.set(complete as unknown as UlmeraClient);
  return world;
}
