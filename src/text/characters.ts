/**
 * Characters as readers count them: an emoji or a letter with its accents is one, however many
 * code units it takes. Lengths stay code units, as everywhere else.
 */

const splitter = new Intl.Segmenter(undefined, { granularity: "grapheme" });

export function* charactersOf(text: string): Generator<string> {
  for (const { segment } of splitter.segment(text)) yield segment;
}

const twoLetters = /^[A-Za-zА-яЁё]{2}/;

export function firstCharacter(text: string): string {
  // Every avatar in a list asks, and the splitter takes ten times as long.
  if (twoLetters.test(text)) return text.charAt(0);
  return splitter.segment(text).containing(0)?.segment ?? "";
}

/** The longest beginning of at most `length` code units that ends with a whole character. */
export function wholeStart(text: string, length: number): string {
  if (text.length <= length) return text;
  // Whether a character ends here shows in the next one: a text of any size costs the same.
  const nearby = text.slice(0, length + 2);
  return text.slice(0, splitter.segment(nearby).containing(length)?.index);
}

/** The longest end of at most `length` code units that begins with a whole character. */
export function wholeEnd(text: string, length: number): string {
  const from = text.length - length;
  if (from <= 0) return text;
  const character = splitter.segment(text).containing(from);
  if (!character) return "";
  return text.slice(character.index === from ? from : character.index + character.segment.length);
}

/** Texts longer than `max` code units end with "…" and then have at most `max`. */
export function truncateWithEllipsis(text: string, max: number): string {
  return text.length <= max ? text : `${wholeStart(text, max - 1)}…`;
}
