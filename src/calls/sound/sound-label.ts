/** A sound is labelled with an emoji, a blank and its name, or with the name alone. */
export type SoundLabelValues = { readonly emoji: string; readonly name: string };

/** Stands for a sound without an emoji of its own. */
export const DEFAULT_SOUND_EMOJI = "🔊";
/** Code points of a whole label. */
export const SOUND_LABEL_MAX = 32;

const leadingEmoji = /^(?:\p{Extended_Pictographic}|\p{Emoji_Modifier}|\u{FE0F}|\u{200D})*/u;

export function splitSoundLabel(label = ""): SoundLabelValues {
  const [emoji = ""] = leadingEmoji.exec(label) ?? [];
  return { emoji, name: label.slice(emoji.length).trim() };
}

export function joinSoundLabel(emoji: string, name: string): string {
  const line = name.trim().replace(/\s+/g, " ");
  return emoji ? `${emoji} ${line}` : line;
}

export const soundLabelEmoji = (label: string): string =>
  splitSoundLabel(label).emoji || DEFAULT_SOUND_EMOJI;

export const soundLabelName = (label: string): string => splitSoundLabel(label).name;
