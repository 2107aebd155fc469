import { tabTexts } from "@/lib/store/kept-texts";
import { SyncPhase } from "@/wire/phases";

/** A reload keeps it, and only in its own tab. */
const resumeKey = "ulmera:call-resume";

/** Remembers the call of this tab; null forgets it. Without storage a reload ends the call. */
export const writeCallResumeId = (callId: string | null): void => tabTexts.write(resumeKey, callId);

/** Beside it: whoever was muted isn't heard after a reload, where nobody has pressed anything. */
const mutedKey = "ulmera:call-resume-muted";

export const writeCallResumeMuted = (isMuted: boolean): void =>
  tabTexts.write(mutedKey, isMuted ? "1" : null);

/** Whether the next room begins with the microphone off. */
export const readCallResumeMuted = (): boolean => tabTexts.read(mutedKey) !== null;

/** Beside it as well: until when the user rings somebody, who still hears it. */
const ringKey = "ulmera:call-resume-ring";

export const writeCallResumeRing = (endsAtMs: number | null): void =>
  tabTexts.write(ringKey, endsAtMs === null ? null : String(endsAtMs));

/** 0 when nobody was rung. */
export const readCallResumeRing = (): number => Number(tabTexts.read(ringKey)) || 0;

/** A copy of a tab has its key too, and so has one that the browser brings back another day. */
function isOtherTab(): boolean {
  const [navigation] = performance.getEntriesByType("navigation");
  return (navigation as PerformanceNavigationTiming | undefined)?.type === "back_forward";
}

/** The call that this tab was in before it was loaded anew; the next one who asks gets null. */
export function takeCallResumeId(): string | null {
  const callId = tabTexts.read(resumeKey);
  tabTexts.write(resumeKey, null);
  return isOtherTab() ? null : callId || null;
}

/** Null while nobody can tell: what the page knows of the call may be from before the reload. */
export const shouldResumeCall = (phase: SyncPhase, participantCount: number): boolean | null =>
  phase === SyncPhase.Live ? participantCount > 0 : null;
