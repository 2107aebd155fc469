import { useCallback, useEffect } from "react";
import { useDerived, useValue } from "@/lib/store/hooks";
import { type Readable, ValueStore } from "@/lib/store/value-store";
import { pageLog } from "@/telemetry/page-log";
import { micAwaitedStore } from "./local-media";
import {
  type ConnectionQuality,
  isSending,
  type MediaParticipant,
  type MediaRoom,
  type MediaTrack,
  mediaRoomStore,
  type TrackSource,
  trackOf,
} from "./media-room";

/** One hook for each thing that a screen reads of the room: only what changed draws anew. */

const nobody = new ValueStore<readonly MediaParticipant[]>([]);
const silence: Readable<number> = new ValueStore(0);

export const useMediaRoom = (): MediaRoom | null => useValue(mediaRoomStore);

/** On the way into a room, for the first time. */
export const useIsEntering = (): boolean =>
  useDerived(() => {
    const room = mediaRoomStore.get();
    // A room that is over says "disconnected" too, but has known the user.
    const isUnknown = room?.participants.get().length === 0;
    return !room || room.state.get() === "connecting" || isUnknown;
  }, []);

/** Everybody in the room, the user first. */
export const useParticipants = (): readonly MediaParticipant[] =>
  useValue(useMediaRoom()?.participants ?? nobody);

export const useIsSpeaking = ({ isSpeaking }: MediaParticipant): boolean => useValue(isSpeaking);

export const useQuality = ({ quality }: MediaParticipant): ConnectionQuality => useValue(quality);

/** "" when the participant has no such attribute. */
export const useAttribute = ({ attributes }: MediaParticipant, key: string): string =>
  useDerived(() => attributes.get()[key] ?? "", [attributes, key]);

export const useTracks = ({ tracks }: MediaParticipant): readonly MediaTrack[] => useValue(tracks);

/** The participant's first track of a source. */
export const useTrack = (
  participant: MediaParticipant,
  source: TrackSource,
): MediaTrack | undefined => useDerived(() => trackOf(participant, source), [participant, source]);

/** Whether something of that source is sent and neither muted nor switched off. */
export const useIsSending = (participant: MediaParticipant, source: TrackSource): boolean =>
  useDerived(() => isSending(participant, source), [participant, source]);

/** Whoever is just coming in hasn't muted anything. */
export function useIsMuted(participant: MediaParticipant): boolean {
  const isSending = useIsSending(participant, "microphone");
  const isAwaited = useValue(micAwaitedStore) && participant.isLocal;
  return !isSending && !isAwaited;
}

/** How loud the participant's first track of a source is, from 0 to 1. */
export function useAudioLevel(
  participant: MediaParticipant,
  source: TrackSource = "microphone",
  isOn = true,
): number {
  const { identity } = participant;
  const media = useTrack(participant, source)?.media;
  useEffect(() => {
    const fields = { identity, source, hasTrack: Boolean(media) };
    const hasMediaStream = Boolean(media?.mediaStreamTrack);
    pageLog("web", "debug", "[audio-level] track", { ...fields, hasMediaStream });
  }, [identity, source, media]);
  return useValue((isOn && media?.level) || silence);
}

/** A ref for the element that shows a track, for as long as both are there. */
export function useAttached(track: MediaTrack | undefined) {
  const media = track?.media;
  return useCallback(
    (element: HTMLVideoElement | null) => (element && media ? media.attach(element) : undefined),
    [media],
  );
}
