import { toast } from "sonner";
import type { ClientWork } from "@/client/tasks/client-work";
import { clearOutgoingRing, outgoingRing, type RingEnd } from "@/derived/calls/outgoing-ring";
import { hasOthers } from "@/derived/calls/roster";
import { translate } from "@/i18n/i18n";
import type { TextKey } from "@/i18n/keys";
import { leaveCall } from "./leaving";

const endTexts: Record<RingEnd, TextKey> = {
  timeout: "ulmera.calls.outgoing.noAnswer",
  busy: "ulmera.calls.outgoing.busy",
  declined: "ulmera.calls.outgoing.declined",
};

/** On a phone it would lie over the button that calls again. */
const belowHeader = "max-sm:mt-17";

/** What comes of a call to somebody, wherever the user is in the app: an answer, or its end. */
export const watchOutgoingRing: ClientWork = ({ stores }) => {
  const follow = () => {
    const ring = outgoingRing.get();
    if (!ring) return;
    if (ring.endedReason) {
      toast(translate(endTexts[ring.endedReason]), { className: belowHeader });
      void leaveCall();
    } else if (hasOthers(stores.callParticipants.get(ring.callId), stores.selfId.get())) {
      clearOutgoingRing();
    }
  };
  const stops = [outgoingRing.listen(follow), stores.callParticipants.listen(follow)];
  return () => {
    for (const stop of stops) stop();
    clearOutgoingRing();
  };
};
