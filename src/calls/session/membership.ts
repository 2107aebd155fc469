import type { UlmeraClient } from "@/client/current-client";
import type { ClientWork } from "@/client/tasks/client-work";
import { callReconnectingStore, callStateStore } from "@/derived/calls/call-session";
import { isInRoster } from "@/derived/calls/roster";
import { SyncPhase } from "@/wire/phases";
import { reportEnd, reportListed } from "./ending";

export const CALL_OBSERVER_INTERVAL_MS = 60_000;

/** Looks whether the roster has the user in the call of this page. */
function checkRoster({ stores }: UlmeraClient, { knowsAll }: { knowsAll: boolean }): void {
  const { activeSession } = callStateStore.get();
  const selfId = stores.selfId.get();
  // A room that looks for its line may be back soon.
  if (!activeSession || !selfId || callReconnectingStore.get()) return;
  const roster = stores.callParticipants.get(activeSession.callId);
  if (isInRoster(roster, selfId)) reportListed();
  else if (roster?.length) {
    // Whoever had no line was missed by the service: nobody removed them.
    const isFresh = !knowsAll && stores.syncPhase.get() === SyncPhase.Live;
    void reportEnd(isFresh ? "unlisted" : "lineLost");
  } else if (roster || knowsAll) void reportEnd("emptied");
}

/** Notices when the service no longer lists the user in the call of this page. */
export const startCallObserver: ClientWork = (client) => {
  const { callParticipants, syncPhase } = client.stores;
  /** What was missed while the line was down: also a call that the service doesn't know any more. */
  const checkMembership = () => {
    if (syncPhase.get() === SyncPhase.Live) checkRoster(client, { knowsAll: true });
  };
  const timer = setInterval(checkMembership, CALL_OBSERVER_INTERVAL_MS);
  const stops = [
    callParticipants.listen(() => checkRoster(client, { knowsAll: false })),
    syncPhase.listen(checkMembership),
  ];
  checkMembership();
  return () => {
    clearInterval(timer);
    for (const stop of stops) stop();
  };
};
