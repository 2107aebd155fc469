import { CallGrant } from "@proto/ulmera/v1/domain/call_pb";
import { clientAtom } from "@/client/current-client";
import { activeCallSessionStore } from "@/derived/calls/call-session";
import { hasCallGrant } from "@/derived/calls/moderation";
import { derived } from "@/lib/store/derived";
import type { Unsubscribe } from "@/lib/store/value-store";
import { mediaRoomStore, trackOf } from "@/media/media-room";
import { uuidToString } from "@/schema/ids";

/** False once the right is taken; who isn't in the roster yet loses nothing. */
const mayShareScreen = derived(() => {
  const stores = clientAtom.get()?.stores;
  const callId = activeCallSessionStore.get()?.callId;
  const selfId = stores?.selfId.get();
  const roster = callId ? stores?.callParticipants.get(callId) : undefined;
  const me = roster?.find(({ userId }) => uuidToString(userId) === selfId);
  return !me || hasCallGrant(me, CallGrant.SHARE_SCREEN);
});

const sharedPicture = derived(() => {
  const local = mediaRoomStore.get()?.local;
  return local && trackOf(local, "screen_share")?.media?.mediaStreamTrack;
});

/**
 * Ends a stream that nobody stops by its button: the room closes, the right is taken, or the shared
 * window is closed or stopped by the browser's own button.
 */
export function whenStreamEnds(end: () => void): Unsubscribe {
  const endNow = () => end();
  let followed: MediaStreamTrack | undefined;
  const followPicture = () => {
    followed?.removeEventListener("ended", endNow);
    followed = sharedPicture.get();
    followed?.addEventListener("ended", endNow);
  };
  followPicture();
  const stops = [
    mediaRoomStore.listen(endNow),
    mayShareScreen.listen(() => {
      if (!mayShareScreen.get()) end();
    }),
    sharedPicture.listen(followPicture),
    () => followed?.removeEventListener("ended", endNow),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}
