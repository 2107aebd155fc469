import { ulmera } from "@/client/current-client";
import { callStateStore } from "@/derived/calls/call-session";
import { trackAnalytics } from "@/identity/analytics";
import { uuidToString } from "@/schema/ids";
import { uiSounds } from "@/shell/ui-sounds";
import { pageLog } from "@/telemetry/page-log";
import { reportEnd } from "./ending";

/** For whatever the user presses to hang up. */
export const leaveCall = (instanceId?: string | null): Promise<void> =>
  reportEnd("left", instanceId ?? undefined);

/** Tells the caller that the user won't answer. */
export async function declineCall(callId: string): Promise<void> {
  uiSounds.leave.play(0.2);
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
