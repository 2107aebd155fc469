/*
 * Draws the call as a wrapping list of people, each with their video pictures above their name,
 * and puts the control bar beneath. Who is shown comes from the media room, while the active
 * session only supplies the ids from which the bar's capabilities are worked out.
 */
import { activeCallSessionStore } from "@/derived/calls/call-session";
import { useCallCapabilities } from "@/derived/calls/capabilities";
import type { MediaParticipant, MediaTrack } from "@/derived/calls/media-room";
import { useAttached, useParticipants, useTracks } from "@/derived/calls/use-media-room";
import { useValue } from "@/lib/store/hooks";
import { CallControlBar } from "../controls/entry";

type Props = { title: string; onLeave: () => void };

/** Everybody in the call, one after the other. */
export function CallPictures({ title, onLeave }: Props) {
  const participants = useParticipants();
  // Without a session both ids are undefined, and the hooks still run in the same order.
  const { callId, chatId } = useValue(activeCallSessionStore) ?? {};
  const caps = useCallCapabilities(callId, chatId);
  return (
    <section aria-label={title} className="flex h-full flex-col items-center gap-4 p-8">
      <h2 className="font-bold font-title text-lg">{title}</h2>
      <ul className="flex min-h-0 flex-1 flex-wrap content-center justify-center gap-4 overflow-y-auto">
        {participants.map((participant) => (
          <Person key={participant.identity} participant={participant} />
        ))}
      </ul>
      <CallControlBar caps={caps} onLeave={onLeave} />
    </section>
  );
}

function Person({ participant }: { participant: MediaParticipant }) {
  const name = useValue(participant.name);
  // Two unmuted video tracks give two pictures for one person; with none, the name stands alone.
  const pictures = useTracks(participant).filter(
    (track) => track.kind === "video" && !track.isMuted,
  );
  return (
    <li className="grid w-80 gap-2 text-center">
      {pictures.map((track) => (
        <Picture key={track.sid} track={track} />
      ))}
      {name}
    </li>
  );
}

/**
 * Browsers may refuse to start a video by itself unless it is muted, and playsInline keeps phones
 * from opening it full screen.
 */
const Picture = ({ track }: { track: MediaTrack }) => (
  <video
    ref={useAttached(track)}
    className="aspect-video w-full rounded-2xl bg-black"
    muted
    playsInline
  />
);
