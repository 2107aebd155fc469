/*
 * Lists the participants of the media room, with one `Person` for each, which follows that
 * participant's tracks, speech, hand, quality and name through hooks. It shows the state as words,
 * so a page or a test can read it without the app's tiles.
 */
import { useValue } from "@/lib/store/hooks";
import type { MediaParticipant } from "@/media/media-room";
import {
  useAttached,
  useAttribute,
  useIsSpeaking,
  useParticipants,
  useQuality,
  useTracks,
} from "@/media/use-media-room";

/** Everybody in the room with all that is known of them, as plain text. */
export default function People() {
  return (
    <ul className="flex flex-wrap gap-4 p-4 text-sm">
      {useParticipants().map((participant) => (
        <Person key={participant.identity} participant={participant} />
      ))}
    </ul>
  );
}

/**
 * A component of its own, because hooks can't be called in a loop whose length changes as people
 * come and go.
 */
function Person({ participant }: { participant: MediaParticipant }) {
  const tracks = useTracks(participant);
  const isSpeaking = useIsSpeaking(participant);
  const isHandUp = useAttribute(participant, "hand") === "1";
  const quality = useQuality(participant);
  const name = useValue(participant.name);
  // Only the first video track is attached. Somebody who sends both camera and screen has both in
  // the list below, but one picture.
  const video = useAttached(tracks.find(({ kind }) => kind === "video"));
  return (
    <li className="w-60">
      <video ref={video} autoPlay muted playsInline className="w-full" />
      <b>{name || participant.identity}</b>
      <p>{[isSpeaking && "speaks", isHandUp && "hand", quality].filter(Boolean).join(" · ")}</p>
      {tracks.map(({ sid, source, name: trackName, isMuted }) => (
        <p key={sid}>
          {source} {trackName} {isMuted && "(muted)"}
        </p>
      ))}
    </li>
  );
}
