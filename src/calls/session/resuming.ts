import type { UlmeraClient } from "@/client/current-client";
import { shouldResumeCall } from "@/derived/calls/call-resume";
import type { Unsubscribe } from "@/lib/store/value-store";
import { pageLog } from "@/telemetry/page-log";
import { joinCall } from "./joining";

/** Takes the user back into a call after a reload, if there is still somebody in it. */
export function resumeCall({ stores }: UlmeraClient, callId: string): Unsubscribe {
  const { callParticipants, syncPhase } = stores;
  const decide = () => {
    const isWorthIt = shouldResumeCall(syncPhase.get(), callParticipants.get(callId)?.length ?? 0);
    if (isWorthIt === null) return;
    stopListening();
    if (!isWorthIt) return;
    joinCall(callId).catch((error) => {
      const fields = { error: String(error), callId };
      pageLog("web", "warn", "[call-resume] rejoin after reload failed", fields);
    });
  };
  const stopListening = syncPhase.listen(decide);
  decide();
  return stopListening;
}
