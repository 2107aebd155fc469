import type { UlmeraClient } from "@/client/current-client";
import { shouldResumeCall, writeCallResumeId } from "@/derived/calls/call-resume";
import { callStateStore } from "@/derived/calls/call-session";
import type { Unsubscribe } from "@/lib/store/value-store";
import { pageLog } from "@/telemetry/page-log";
import { forgetCallOfBefore, rejoinCall } from "./joining";
import { ringOn } from "./starting";

/**
 * Takes the user back into a call after a reload, if there is still somebody in it, unless they have
 * chosen another one by then. Until that is decided a second reload finds the call, too.
 */
export function resumeCall({ stores }: UlmeraClient, callId: string): Unsubscribe {
  const { callParticipants, syncPhase } = stores;
  const decide = () => {
    const { activeSession, isConnecting } = callStateStore.get();
    if (activeSession || isConnecting) {
      stopWaiting();
      return forgetCallOfBefore(callId);
    }
    const people = callParticipants.get(callId)?.length ?? 0;
    const isWorthIt = shouldResumeCall(syncPhase.get(), people);
    if (isWorthIt === null) return;
    stopWaiting();
    if (!isWorthIt) return writeCallResumeId(null);
    rejoinCall(callId).then(
      (session) => session && ringOn(session),
      (error) => {
        writeCallResumeId(null);
        const fields = { error: String(error), callId };
        pageLog("web", "warn", "[call-resume] rejoin after reload failed", fields);
      },
    );
  };
  const stops = [syncPhase.listen(decide), callStateStore.listen(decide)];
  const stopWaiting = () => {
    for (const stop of stops.splice(0)) stop();
  };
  decide();
  return stopWaiting;
}
