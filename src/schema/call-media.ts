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

/**
 * Sounds of the soundboard travel as a screen's sound. The names of their tracks are this, an emoji,
 * ":" and the sound's label.
 */
export const SOUND_EFFECT_PREFIX = "audioeffect:";
