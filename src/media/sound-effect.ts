import { SOUND_EFFECT_PREFIX } from "@/schema/call-media";
import type { MediaTrack } from "./media-room";

export type SoundEffect = { readonly emoji: string; readonly name: string };

export const soundEffectTrackName = ({ emoji, name }: SoundEffect): string =>
  `${SOUND_EFFECT_PREFIX}${emoji}:${name}`;

export const isSoundEffect = ({ source, name }: MediaTrack): boolean =>
  source === "screen_share_audio" && name.startsWith(SOUND_EFFECT_PREFIX);

/** Null for a name that doesn't say which sound it is. */
export function parseSoundEffect(trackName: string): SoundEffect | null {
  const [start, emoji = "", ...name] = trackName.split(":");
  return `${start}:` === SOUND_EFFECT_PREFIX && name.length > 0
    ? { emoji, name: name.join(":") }
    : null;
}

/** The sound of a shared screen or program, which is no sound effect. */
export const streamAudioOf = (tracks: readonly MediaTrack[]): MediaTrack | undefined =>
  tracks.find((track) => track.source === "screen_share_audio" && !isSoundEffect(track));
