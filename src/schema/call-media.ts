/**
 * What a participant says of themselves in a call's media room, beside sound and picture. The service
 * writes the first group, the page the others.
 */
export const CallAttribute = {
  name: "id.name",
  avatarUrl: "id.avatarUrl",
  /** "1" for a guest. */
  guest: "id.guest",
  /** "1" while the hand is up. */
  hand: "hand",
  /** The program whose sound is streamed. */
  appTitle: "appAudio.title",
  appIcon: "appAudio.icon",
  appPid: "appAudio.pid",
} as const;

/** Who somebody is comes from the service alone. */
export const isOfService = (attribute: string): boolean => attribute.startsWith("id.");

/** Sounds of the soundboard travel as a screen's sound, under names that begin so. */
export const SOUND_EFFECT_PREFIX = "audioeffect:";

export type SoundEffect = { readonly emoji: string; readonly name: string };

export const soundEffectTrackName = ({ emoji, name }: SoundEffect): string =>
  `${SOUND_EFFECT_PREFIX}${emoji}:${name}`;

/** Null for a name that doesn't say which sound it is. */
export function parseSoundEffect(trackName: string): SoundEffect | null {
  const [start, emoji = "", ...name] = trackName.split(":");
  return `${start}:` === SOUND_EFFECT_PREFIX && name.length > 0
    ? { emoji, name: name.join(":") }
    : null;
}
