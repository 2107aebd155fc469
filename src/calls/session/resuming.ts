import type { ClientWork } from "@/client/tasks/client-work";
import { shouldResumeCall, takeCallResumeId } from "@/derived/calls/call-resume";
import { pageLog } from "@/telemetry/page-log";
import { joinCall } from "./joining";

/** A copy of the tab, and one that the browser brings back another day, have the key too. */
function isReload(): boolean {
  const [navigation] = performance.getEntriesByType("navigation");
  return (navigation as PerformanceNavigationTiming | undefined)?.type !== "back_forward";
}

/** Takes the user back into the call that this tab was in before it was loaded anew. */
export const resumeCallAfterReload: ClientWork = ({ stores }) => {
  const callId = takeCallResumeId();
  if (callId === null || !isReload()) return () => {};
  const decide = () => {
    const count = stores.callParticipants.get(callId)?.length ?? 0;
    const isWorthIt = shouldResumeCall(stores.syncPhase.get(), count);
    if (isWorthIt === null) return;
    stopListening();
    if (!isWorthIt) return;
    joinCall(callId).catch((error) => {
      const fields = { error: String(error), callId };
      pageLog("web", "warn", "[call-resume] rejoin after reload failed", fields);
    });
  };
  const stopListening = stores.syncPhase.listen(decide);
  decide();
  return stopListening;
};
