import { SOUND_EFFECT_PREFIX } from "@/schema/call-media";
import type { MediaTrack } from "./media-room";

export const isSoundEffect = ({ source, name }: MediaTrack): boolean =>
  source === "screen_share_audio" && name.startsWith(SOUND_EFFECT_PREFIX);

/** The sound of a shared screen or program, which is no sound effect. */
export const streamAudioOf = (tracks: readonly MediaTrack[]): MediaTrack | undefined =>
  tracks.find((track) => track.source === "screen_share_audio" && !isSoundEffect(track));
