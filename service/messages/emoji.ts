/** The longest emojis, families and flags, take about half of these code units. */
const LONGEST_EMOJI = 32;
const signs = new Intl.Segmenter();
/** What emojis consist of; those that come with later versions of Unicode are foreseen in it. */
const emojiParts = /^[\p{Extended_Pictographic}\p{Emoji_Component}]+$/u;
const emojiCore = /\p{Extended_Pictographic}|\p{Regional_Indicator}|\u20E3/u;

export const isOneEmoji = (text: string): boolean =>
  text.length <= LONGEST_EMOJI &&
  emojiParts.test(text) &&
  emojiCore.test(text) &&
  [...signs.segment(text)].length === 1;
