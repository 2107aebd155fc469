import type { MediaParticipant, TrackSource } from "@/media/media-room";
import { useAudioLevel } from "@/media/use-media-room";

type Props = { participant: MediaParticipant; source: TrackSource };

/** Fills its track as far as the participant is loud just now. */
export const AudioLevelBar = ({ participant, source }: Props) => (
  <span
    data-slot="audio-level"
    style={{ scale: `${useAudioLevel(participant, source)} 1` }}
    className="absolute inset-0 origin-left bg-primary-text transition-[scale] duration-75 ease-linear"
  />
);
