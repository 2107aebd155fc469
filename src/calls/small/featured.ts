import { isSending, type MediaParticipant } from "@/media/media-room";

const isSharing = (participant: MediaParticipant) => isSending(participant, "screen_share");
const hasPicture = (participant: MediaParticipant) =>
  isSending(participant, "camera") || isSharing(participant);
const isRemote = ({ isLocal }: MediaParticipant) => !isLocal;

export type Featured = {
  /** Fills the card. */
  readonly main: MediaParticipant | undefined;
  readonly speaker: MediaParticipant | undefined;
  /** Who shares a screen, unless it is the speaker. */
  readonly streamer: MediaParticipant | undefined;
};

/** Whom a small call shows: pictures count more than voices, others more than the user. */
export function featuredParticipants(
  participants: readonly MediaParticipant[],
  speakers: readonly MediaParticipant[],
): Featured {
  const speaker = speakers.find(({ isSpeaking }) => isSpeaking.get());
  const seen = participants.filter(hasPicture);
  const sharing = seen.filter(isSharing);
  const streamer = sharing.find(isRemote) ?? sharing[0];
  const main =
    speaker && hasPicture(speaker)
      ? speaker
      : (seen.find(isRemote) ?? seen[0] ?? speaker ?? participants.find(isRemote));
  return {
    main: main ?? participants[0],
    speaker,
    streamer: streamer === speaker ? undefined : streamer,
  };
}
