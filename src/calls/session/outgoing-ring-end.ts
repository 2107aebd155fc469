import type { ClientWork } from "@/client/tasks/client-work";
import { clearOutgoingRing, outgoingRing } from "@/derived/calls/outgoing-ring";
import { hasOthers } from "@/derived/calls/roster";
import { reportEnd } from "./ending";

/** What comes of a call to somebody, wherever the user is in the app: an answer, or its end. */
export const watchOutgoingRing: ClientWork = ({ stores }) => {
  const follow = () => {
    const ring = outgoingRing.get();
    if (!ring) return;
    if (ring.endedReason) void reportEnd(ring.endedReason);
    else if (hasOthers(stores.callParticipants.get(ring.callId), stores.selfId.get())) {
      clearOutgoingRing();
    }
  };
  const stops = [outgoingRing.listen(follow), stores.callParticipants.listen(follow)];
  return () => {
    for (const stop of stops) stop();
    clearOutgoingRing();
  };
};
