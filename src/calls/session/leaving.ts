import { ulmera } from "@/client/current-client";
import {
  callStateStore,
  endCallSessionLocally,
  markCallLeftBySelf,
} from "@/derived/calls/call-session";
import { trackAnalytics } from "@/identity/analytics";
import { uuidToString } from "@/schema/ids";
import { uiSounds } from "@/shell/ui-sounds";
import { pageLog } from "@/telemetry/page-log";

const leaveVolume = 0.2;

/**
 * Ends the call here at once, and tells the service. With an instance only that session: whoever
 * belongs to an older one can't end a newer one.
 */
export async function leaveCall(instanceId?: string | null): Promise<void> {
  const { activeSession, instanceId: current } = callStateStore.get();
  if (!activeSession || (instanceId && instanceId !== current)) return;
  const { callId } = activeSession;
  markCallLeftBySelf(callId);
  uiSounds.leave.play(leaveVolume);
  endCallSessionLocally();
  try {
    await ulmera().calls.leave(callId);
    trackAnalytics("call_leave");
  } catch (error) {
    // The service notices by itself that nobody is there any more.
    pageLog("web", "error", "[useCall] leaveCall FAILED (cleaning up locally)", {
      error: String(error),
    });
  }
}

/** Tells the caller that the user won't answer. */
export async function declineCall(callId: string): Promise<void> {
  uiSounds.leave.play(leaveVolume);
  try {
    await ulmera().calls.decline(callId);
    trackAnalytics("call_leave");
  } catch (error) {
    pageLog("web", "error", "[useCall] declineCall FAILED", { error: String(error), callId });
  }
}

/** Whether this page takes part in the call of a chat. */
export function isInCallOf(chatId: string): boolean {
  const { activeSession } = callStateStore.get();
  const callId = uuidToString(ulmera().stores.chats.get(chatId)?.callId);
  return activeSession !== null && activeSession.callId === callId;
}
