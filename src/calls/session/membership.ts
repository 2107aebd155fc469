import type { UlmeraClient } from "@/client/current-client";
import type { ClientWork } from "@/client/tasks/client-work";
import {
  callReconnectingStore,
  callStateStore,
  endCallSessionLocally,
  setCallConnecting,
  wasCallLeftBySelf,
} from "@/derived/calls/call-session";
import { isInRoster } from "@/derived/calls/roster";
import { uiSounds } from "@/shell/ui-sounds";
import { pageLog } from "@/telemetry/page-log";
import { SyncPhase } from "@/wire/phases";
import { tellOfRemoval } from "./tell-of-removal";

export const CALL_OBSERVER_INTERVAL_MS = 60_000;

/**
 * The service may still report how the user left the call a moment ago when they are in it again, and
 * another tab may hear of the roster later than of the answer.
 */
const settleMs = 300;

/** The call of this page whose roster lacks the user. A room that looks for its line may be back soon. */
function lostCall({ stores }: UlmeraClient) {
  const { activeSession } = callStateStore.get();
  const selfId = stores.selfId.get();
  if (!activeSession || !selfId || callReconnectingStore.get()) return null;
  const roster = stores.callParticipants.get(activeSession.callId);
  return isInRoster(roster, selfId) ? null : { session: activeSession, roster };
}

/** Ends the call here when the service has taken the user out of it. */
const watchRoster: ClientWork = (client) => {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const obey = () => {
    timer = undefined;
    const lost = lostCall(client);
    if (!lost?.roster) return;
    const { session, roster } = lost;
    const { callId } = session;
    if (roster.length > 0 && !wasCallLeftBySelf(callId)) {
      pageLog("web", "info", "[call-observer] kicked from air — obeying", { callId });
      tellOfRemoval(session);
      uiSounds.leave.play(0.2);
    }
    const { isConnecting } = callStateStore.get();
    endCallSessionLocally();
    // The user is on the way to another call.
    if (isConnecting) setCallConnecting(true);
  };
  const stopListening = client.stores.callParticipants.listen(() => {
    if (lostCall(client)?.roster) {
      timer ??= setTimeout(obey, settleMs);
      return;
    }
    clearTimeout(timer);
    timer = undefined;
  });
  return () => {
    stopListening();
    clearTimeout(timer);
  };
};

/** What was missed while the line was down: a call that the service doesn't know any more. */
function checkCallMembership(client: UlmeraClient): void {
  const isKnown = client.stores.syncPhase.get() === SyncPhase.Live;
  if (isKnown && lostCall(client)) endCallSessionLocally();
}

/** Notices when the service no longer lists the user in the call of this page. */
export const startCallObserver: ClientWork = (client) => {
  const check = () => checkCallMembership(client);
  const timer = setInterval(check, CALL_OBSERVER_INTERVAL_MS);
  const stops = [watchRoster(client), client.stores.syncPhase.listen(check)];
  check();
  return () => {
    clearInterval(timer);
    for (const stop of stops) stop();
  };
};
