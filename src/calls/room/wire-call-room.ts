import { CallGrant } from "@proto/ulmera/v1/domain/call_pb";
import { ulmeraOrNull } from "@/client/current-client";
import { setCallReconnecting } from "@/derived/calls/call-session";
import { hasCallGrant } from "@/derived/calls/moderation";
import {
  myHandRaisedStore,
  registerHandToggle,
  setRaisedHands,
} from "@/derived/calls/raised-hands";
import { clearReactions, registerReactionSender, showReaction } from "@/derived/calls/reactions";
import { clearCallTalkers, setCallTalkers } from "@/derived/calls/talkers";
import type { Unsubscribe } from "@/lib/store/value-store";
import { mirrorLocalMediaState, toggleMicrophone } from "@/media/local-media";
import {
  isSending,
  type LocalMediaParticipant,
  type MediaRoom,
  type MediaRoomEvent,
  type TrackSource,
} from "@/media/media-room";
import { CallAttribute } from "@/schema/call-media";
import { isUuid } from "@/schema/ids";
import { uiSounds } from "@/shell/ui-sounds";
import { registerMicToggle, setMicMuted } from "@/widgets/calls/call-mic";
import { reactionMessage, readReaction } from "./reaction-message";
import { factsOf, isHandUp } from "./room-facts";

const doorVolume = 0.5;

/**
 * Lets the stores of the page know what happens in a room, and lets the page do things there without
 * knowing it. `callId` is null as long as a guest doesn't know it.
 */
export function wireCallRoom(room: MediaRoom, callId: string | null): Unsubscribe {
  const { local } = room;
  const ignore = () => {}; // The room says by itself what a device or a track has become.
  let isOver = false;
  let isDue = false;

  const show = () => {
    isDue = false;
    if (isOver) return;
    const { isReconnecting, sent, raisedHands, isOwnHandUp, talkers } = factsOf(room);
    setCallReconnecting(isReconnecting);
    if (sent) {
      mirrorLocalMediaState(sent);
      setMicMuted(!sent.microphone);
    }
    setRaisedHands(raisedHands);
    myHandRaisedStore.set(isOwnHandUp);
    if (callId) setCallTalkers(callId, talkers);
  };
  /** What happens at once is looked at once: a room that ends says so after it has lost its tracks. */
  const showSoon = () => {
    if (!isDue) queueMicrotask(show);
    isDue = true;
  };
  const offerMicToggle = () =>
    registerMicToggle(() => {
      toggleMicrophone(local).catch(ignore);
    });

  const follow = (event: MediaRoomEvent) => {
    showSoon();
    switch (event.type) {
      case "connected":
        uiSounds.join.play(doorVolume);
        // The microphone comes on now, without a sound.
        offerMicToggle();
        break;
      case "participantJoined":
        uiSounds.join.play(doorVolume);
        break;
      case "participantLeft":
        uiSounds.leave.play(doorVolume);
        clearReactions(event.participant.identity);
        break;
      case "dataReceived": {
        const emoji = readReaction(event.bytes);
        if (emoji && event.participant) showReaction(event.participant.identity, emoji);
        break;
      }
    }
  };

  show();
  offerMicToggle();
  registerReactionSender((emoji) => {
    local.publishData(reactionMessage(emoji), { isReliable: false }).catch(ignore);
    showReaction(local.identity, emoji);
  });
  registerHandToggle(() => {
    local.setAttributes({ [CallAttribute.hand]: isHandUp(local) ? "" : "1" }).catch(ignore);
  });
  const stopListening = room.listen(follow);
  const stopObeying = callId ? obeyGrants(room, callId) : ignore;

  return () => {
    isOver = true;
    stopListening();
    setCallReconnecting(false);
    registerMicToggle(null);
    registerReactionSender(null);
    stopObeying();
    registerHandToggle(null);
    setRaisedHands([]);
    myHandRaisedStore.set(false);
    if (callId) clearCallTalkers(callId);
  };
}

type Rule = {
  readonly source: TrackSource;
  readonly grant: CallGrant;
  readonly stop: (local: LocalMediaParticipant) => Promise<void>;
};

const rules: readonly Rule[] = [
  {
    source: "microphone",
    grant: CallGrant.SPEAK,
    stop: (local) => local.setMicrophoneEnabled(false),
  },
  { source: "camera", grant: CallGrant.VIDEO, stop: (local) => local.setCameraEnabled(false) },
  {
    source: "screen_share",
    grant: CallGrant.SHARE_SCREEN,
    stop: (local) => local.setScreenShareEnabled(false),
  },
];

/** Switches off what the user may not do any more; what they may do again they switch on themselves. */
function obeyGrants({ local }: MediaRoom, callId: string): Unsubscribe {
  const stores = ulmeraOrNull()?.stores;
  if (!stores) return () => {};
  const obey = () => {
    const selfId = stores.selfId.get();
    const roster = stores.callParticipants.get(callId);
    const me = roster?.find(({ userId }) => isUuid(userId, selfId));
    if (!me) return;
    for (const { source, grant, stop } of rules) {
      if (!hasCallGrant(me, grant) && isSending(local, source)) stop(local).catch(() => {});
    }
  };
  obey();
  return stores.callParticipants.listenKey(callId, obey);
}
