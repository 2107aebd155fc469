import { ulmera } from "@/client/current-client";
import { readCallResumeRing } from "@/derived/calls/call-resume";
import {
  activeCallSessionStore,
  type CallSession,
  setCallMinimized,
} from "@/derived/calls/call-session";
import type { IncomingCall } from "@/derived/calls/incoming-call";
import { startOutgoingRing } from "@/derived/calls/outgoing-ring";
import { hasOthers } from "@/derived/calls/roster";
import { trackAnalytics } from "@/identity/analytics";
import { uuidToString } from "@/schema/ids";
import { pageLog } from "@/telemetry/page-log";
import { dmPeerId } from "@/text/chat-names";
import { toastError } from "@/ui/overlays/toast-error";
import { joinCall } from "./joining";
import { isInCallOf } from "./leaving";

/** Joins the call of a chat, or begins one. With `rings`, a person who is called alone is rung. */
async function startCall(chatId: string, rings: boolean): Promise<void> {
  const { chats, callParticipants, selfId } = ulmera().stores;
  const chat = chats.get(chatId);
  const callId = uuidToString(chat?.callId);
  if (callId === null) {
    pageLog("web", "error", "[useCall] startCall: chat has no call room", { chatId });
    return;
  }
  const self = selfId.get();
  const peerUserId = dmPeerId(chat, self);
  const isCalling = rings && !hasOthers(callParticipants.get(callId), self);
  if (rings) trackAnalytics("call_start");
  const session = await joinCall(callId);
  if (session && peerUserId && isCalling) startOutgoingRing({ chatId, callId, peerUserId });
}

/** Whom the user called before a reload hears it still: its end has to be noticed here. */
export function ringOn({ callId, chatId }: CallSession): void {
  const { chats, callParticipants, selfId } = ulmera().stores;
  const peerUserId = dmPeerId(chats.get(chatId ?? ""), selfId.get());
  const endsAtMs = readCallResumeRing();
  if (!chatId || !peerUserId || endsAtMs <= Date.now()) return;
  if (hasOthers(callParticipants.get(callId), selfId.get())) return;
  startOutgoingRing({ chatId, callId, peerUserId }, endsAtMs);
}

/** The caller's hang-up may be on its way to this page. */
const longestHangUpMs = 1000;

/** Takes a call that rings. Whoever hung up in the same moment is called back by that. */
export async function acceptCall({ chatId, callId, fromUserId }: IncomingCall): Promise<void> {
  const session = await joinCall(callId);
  if (!session) return;
  const { callParticipants, selfId } = ulmera().stores;
  const ringIfAlone = () => {
    const isAlone = !hasOthers(callParticipants.get(callId), selfId.get());
    if (isAlone && activeCallSessionStore.get() === session) {
      startOutgoingRing({ chatId, callId, peerUserId: fromUserId });
    }
    return isAlone;
  };
  if (ringIfAlone()) return;
  // The first news after the join say who was there; a later hang-up is the end of a call.
  const stop = callParticipants.listenKey(callId, () => {
    stop();
    ringIfAlone();
  });
  setTimeout(stop, longestHangUpMs);
}

/** For a button: back to the call that the user is in already, and an error is told. */
export async function enterCallOf(chatId: string, { rings = true } = {}): Promise<void> {
  if (isInCallOf(chatId)) return setCallMinimized(false);
  try {
    await startCall(chatId, rings);
  } catch (error) {
    toastError("ulmera.calls.joinFailed", error);
  }
}
