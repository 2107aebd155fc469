import type { ClientWork } from "@/client/tasks/client-work";
import { callStateStore } from "@/derived/calls/call-session";
import { incomingCallStore } from "@/derived/calls/incoming-call";
import { outgoingRing } from "@/derived/calls/outgoing-ring";
import { derived } from "@/lib/store/derived";
import { startRingtone, stopRingtone } from "@/shell/ui-sounds";

/** The call that the user is asked about: neither the one that they are in nor one on its way. */
export const askingCall = derived(() => {
  const { activeSession, isConnecting } = callStateStore.get();
  const call = incomingCallStore.get();
  return isConnecting || call?.callId === activeSession?.callId ? null : call;
});

function ringVolume(): number | null {
  if (askingCall.get()) return 0.8;
  const ring = outgoingRing.get();
  return ring && !ring.endedReason ? 0.5 : null;
}

/** Rings for whoever is called, and for whoever waits for an answer. */
export const playRingtone: ClientWork = () => {
  const follow = () => {
    const volume = ringVolume();
    if (volume === null) stopRingtone();
    else startRingtone(volume);
  };
  // The stores themselves: what is worked out from them comes late in a page that nobody sees.
  const stops = [incomingCallStore, callStateStore, outgoingRing].map((s) => s.listen(follow));
  return () => {
    for (const stop of stops) stop();
    stopRingtone();
  };
};
