import { isSameRecord } from "@/lib/same";
import { useDerived } from "@/lib/store/hooks";
import {
  type AudioPlayerState,
  audioPlayerStateStore,
  audioPlayerTrackStore,
  isPlayingMessage,
} from "./audio-player";

export type Playback = AudioPlayerState & {
  /** The player holds this message, whether it plays or rests. */
  readonly isCurrent: boolean;
};

const elsewhere: Playback = {
  isCurrent: false,
  playing: false,
  currentTime: 0,
  duration: 0,
  rate: 1,
};

/** What the player does with a message. Only the current one is drawn anew while it plays. */
export const usePlayback = (timelineId: string, msgId: bigint): Playback =>
  useDerived(
    () =>
      isPlayingMessage(audioPlayerTrackStore.get(), timelineId, msgId)
        ? { isCurrent: true, ...audioPlayerStateStore.get() }
        : elsewhere,
    [timelineId, msgId],
    isSameRecord,
  );

/** From 0 to 1; 0 while nobody knows how long it is. */
export const playedPart = (currentTime: number, duration: number): number =>
  duration > 0 ? Math.min(1, currentTime / duration) : 0;
