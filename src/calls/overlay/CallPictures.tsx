import {
  isSending,
  type LocalMediaParticipant,
  type MediaParticipant,
  type MediaTrack,
} from "@/derived/calls/media-room";
import {
  useAttached,
  useMediaRoom,
  useParticipants,
  useTracks,
} from "@/derived/calls/use-media-room";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { Button } from "@/ui/controls/Button";

type Props = { title: string; onLeave: () => void };

const switchCamera = (local: LocalMediaParticipant) =>
  local.setCameraEnabled(!isSending(local, "camera")).catch(() => {});

/** Everybody in the call, one after the other. */
export function CallPictures({ title, onLeave }: Props) {
  const translate = useTranslate();
  const participants = useParticipants();
  const room = useMediaRoom();
  return (
    <section aria-label={title} className="flex h-full flex-col items-center gap-4 p-8">
      <h2 className="font-bold font-title text-lg">{title}</h2>
      <ul className="flex min-h-0 flex-1 flex-wrap content-center justify-center gap-4 overflow-y-auto">
        {participants.map((participant) => (
          <Person key={participant.identity} participant={participant} />
        ))}
      </ul>
      <div className="flex gap-2">
        {room && (
          <Button variant="secondary" onClick={() => void switchCamera(room.local)}>
            {translate("ulmera.calls.participant.stats.sources.camera")}
          </Button>
        )}
        <Button variant="destructive" onClick={onLeave}>
          {translate("ulmera.calls.leave")}
        </Button>
      </div>
    </section>
  );
}

function Person({ participant }: { participant: MediaParticipant }) {
  const name = useValue(participant.name);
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

const Picture = ({ track }: { track: MediaTrack }) => (
  <video
    ref={useAttached(track)}
    className="aspect-video w-full rounded-2xl bg-black"
    muted
    playsInline
  />
);
