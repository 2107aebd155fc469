import type { MediaTrack } from "./media-room";

/** The name of a track that carries a sound of the soundboard: this, an emoji, ":" and its label. */
const prefix = "audioeffect:";

export type SoundEffect = { readonly emoji: string; readonly name: string };

export const soundEffectTrackName = ({ emoji, name }: SoundEffect): string =>
  `${prefix}${emoji}:${name}`;

export const isSoundEffect = ({ source, name }: MediaTrack): boolean =>
  source === "screen_share_audio" && name.startsWith(prefix);

/** Null for a name that doesn't say which sound it is. */
export function parseSoundEffect(trackName: string): SoundEffect | null {
  const [start, emoji = "", ...name] = trackName.split(":");
  return `${start}:` === prefix && name.length > 0 ? { emoji, name: name.join(":") } : null;
}

/** The sound of a shared screen or program, which is no sound effect. */
export const streamAudioOf = (tracks: readonly MediaTrack[]): MediaTrack | undefined =>
  tracks.find((track) => track.source === "screen_share_audio" && !isSoundEffect(track));
