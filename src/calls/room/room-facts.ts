import { type Sent, sentBy } from "@/media/local-media";
import type { MediaParticipant, MediaRoom } from "@/media/media-room";
import { CallAttribute } from "@/schema/call-media";

/** What the page shows of a room outside of the people's tiles. */
export type RoomFacts = {
  readonly isReconnecting: boolean;
  /** What the user sends; null while that can't be said. */
  readonly sent: Sent | null;
  readonly raisedHands: readonly string[];
  readonly isOwnHandUp: boolean;
  readonly talkers: readonly string[];
};

const identityOf = ({ identity }: MediaParticipant) => identity;

export const isHandUp = ({ attributes }: MediaParticipant): boolean =>
  attributes.get()[CallAttribute.hand] === "1";

export function factsOf({ state, local, participants, speakers }: MediaRoom): RoomFacts {
  const now = state.get();
  // A room that ends or begins anew takes all tracks back: nobody has switched anything off.
  const hasTracks = now === "connected" || now === "signalReconnecting";
  return {
    isReconnecting: now === "reconnecting" || now === "signalReconnecting",
    sent: hasTracks ? sentBy(local) : null,
    raisedHands: participants.get().filter(isHandUp).map(identityOf),
    isOwnHandUp: isHandUp(local),
    talkers: speakers.get().map(identityOf),
  };
}
