import { SyncPhase } from "@/wire/phases";

/** A reload keeps it, and only in its own tab. */
const resumeKey = "ulmera:call-resume";

/** Remembers the call of this tab; null forgets it. */
export function writeCallResumeId(callId: string | null): void {
  try {
    if (callId === null) sessionStorage.removeItem(resumeKey);
    else sessionStorage.setItem(resumeKey, callId);
  } catch {
    // Without storage a reload ends the call.
  }
}

/** Beside it: whoever was muted isn't heard after a reload, where nobody has pressed anything. */
const mutedKey = "ulmera:call-resume-muted";

export function writeCallResumeMuted(isMuted: boolean): void {
  try {
    if (isMuted) sessionStorage.setItem(mutedKey, "1");
    else sessionStorage.removeItem(mutedKey);
  } catch {
    // Without storage a reload ends the call.
  }
}

/** Whether the next room begins with the microphone off. */
export function readCallResumeMuted(): boolean {
  try {
    return sessionStorage.getItem(mutedKey) !== null;
  } catch {
    return false;
  }
}

/** A copy of a tab has its key too, and so has one that the browser brings back another day. */
function isOtherTab(): boolean {
  const [navigation] = performance.getEntriesByType("navigation");
  return (navigation as PerformanceNavigationTiming | undefined)?.type === "back_forward";
}

/** The call that this tab was in before it was loaded anew; the next one who asks gets null. */
export function takeCallResumeId(): string | null {
  try {
    const callId = sessionStorage.getItem(resumeKey);
    sessionStorage.removeItem(resumeKey);
    return isOtherTab() ? null : callId || null;
  } catch {
    return null;
  }
}

/** Null while nobody can tell: what the page knows of the call may be from before the reload. */
export const shouldResumeCall = (phase: SyncPhase, participantCount: number): boolean | null =>
  phase === SyncPhase.Live ? participantCount > 0 : null;
