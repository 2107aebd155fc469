import type { UlmeraClient } from "@/client/current-client";
import { meaningOf } from "@/client/errors/failure-meaning";
import { shouldResumeCall, writeCallResumeId } from "@/derived/calls/call-resume";
import { callStateStore } from "@/derived/calls/call-session";
import { doublingDelay } from "@/lib/back-off";
import type { Unsubscribe } from "@/lib/store/value-store";
import { pageLog } from "@/telemetry/page-log";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import { forgetCallOfBefore, rejoinCall } from "./joining";
import { ringOn } from "./starting";

/** Not when the line has gone, or the tab that has one. */
function isRefused(error: UlmeraError): boolean {
  return error.code !== StatusCode.Cancelled && meaningOf(error) === "refused";
}

const firstPauseMs = 500;
const longestPauseMs = 30_000;

/**
 * Takes the user back into a call after a reload, if there is still somebody in it, unless they have
 * chosen another one by then. Until that is decided a second reload finds the call, too: so only the
 * service's refusal makes the page forget it, and no line that breaks meanwhile.
 */
export function resumeCall({ stores }: UlmeraClient, callId: string): Unsubscribe {
  const { callParticipants, syncPhase } = stores;
  let failures = 0;
  let pause: ReturnType<typeof setTimeout> | undefined;
  const decide = () => {
    const { activeSession, isConnecting } = callStateStore.get();
    if (activeSession || isConnecting) {
      stopWaiting();
      return forgetCallOfBefore(callId);
    }
    const people = callParticipants.get(callId)?.length ?? 0;
    const isWorthIt = shouldResumeCall(syncPhase.get(), people);
    if (isWorthIt === null || pause !== undefined) return;
    stopWaiting();
    if (!isWorthIt) return writeCallResumeId(null);
    rejoinCall(callId).then((session) => session && ringOn(session), askAgain);
  };
  const askAgain = (error: unknown) => {
    const fields = { error: String(error), callId };
    pageLog("web", "warn", "[call-resume] rejoin after reload failed", fields);
    if (isRefused(UlmeraError.from(error))) return writeCallResumeId(null);
    // The client may hear a moment later that its line has gone.
    pause = setTimeout(
      () => {
        pause = undefined;
        decide();
      },
      doublingDelay(failures++, firstPauseMs, longestPauseMs),
    );
    wait();
  };
  const stops: Unsubscribe[] = [];
  const wait = () => stops.push(syncPhase.listen(decide), callStateStore.listen(decide));
  const stopWaiting = () => {
    clearTimeout(pause);
    pause = undefined;
    for (const stop of stops.splice(0)) stop();
  };
  wait();
  decide();
  return stopWaiting;
}
