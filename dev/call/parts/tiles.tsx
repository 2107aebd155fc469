/*
 * Draws the room's participants as tiles of one width, and after them a reconnecting tile that
 * borrows the first participant's id.
 */
import { ParticipantTile, ReconnectingTile } from "@/calls/tiles/entry";
import { useParticipants } from "@/media/use-media-room";

/**
 * Read once when the module loads, so another width needs a reload.
 */
const width = Number(new URLSearchParams(location.search).get("width") ?? 430);

/** A tile for everybody, `width=430` pixels wide, and one for whoever is missing. */
export default function Tiles() {
  const participants = useParticipants();
  // The page sets this global before it renders, so it is there by now.
  const { callTimelineId } = globalThis.madeUpCall.call;
  return (
    <div className="flex flex-wrap gap-8 p-8">
      {participants.map((participant) => (
        <div key={participant.identity} className="aspect-video" style={{ width }}>
          <ParticipantTile participant={participant} callTimelineId={callTimelineId} />
        </div>
      ))}
      <div className="aspect-video" style={{ width }}>
        <ReconnectingTile userId={participants[0]?.identity ?? ""} />
      </div>
    </div>
  );
}
