import { invalid } from "./refusals";

/** A text that people write, without blanks around it. */
export function textOf(text: string, longest: number): string {
  const trimmed = text.trim();
  // Characters, not code units: nobody is refused for an emoji.
  if ([...trimmed].length > longest) throw invalid(`a text has more than ${longest} characters`);
  return trimmed;
}

/**
 * Signs that nobody sees or that turn the words around them. With them one name passes for another, or
 * a program for a picture. Emojis keep what holds their parts together, and so do the scripts that
 * join letters.
 */
const deceptive = [
  /[\p{Cc}\u2800]/gu,
  /(?![\p{Join_Control}\p{Variation_Selector}\u{E0020}-\u{E007F}])\p{Default_Ignorable_Code_Point}/gu,
  /(?<!\u{1F3F4}[\u{E0020}-\u{E007F}]*)[\u{E0020}-\u{E007F}]/gu,
  /(?<![\p{Emoji}\p{Extended_Pictographic}\p{Script=Han}\p{Script=Mongolian}])\p{Variation_Selector}/gu,
  /(?<!\uFE0F|[\p{M}\p{Extended_Pictographic}\p{Emoji_Modifier}\p{Script=Arabic}])\p{Join_Control}/gu,
  /\p{Join_Control}+(?=\s|$)/gu,
];

export const withoutHiddenSigns = (text: string): string =>
  deceptive.reduce((shown, signs) => shown.replace(signs, ""), text);

/** Marks alone, and signs that only order others, leave a line as good as empty. */
const visible = /[\p{L}\p{N}\p{P}\p{S}\p{Extended_Pictographic}]/u;

/** One line that shows everything that it holds. */
export function plainLine(text: string): string {
  const line = withoutHiddenSigns(text.replace(/\s+/g, " ")).replace(/ +/g, " ").trim();
  return visible.test(line) ? line : "";
}

/** Signs for each letter of a name, the hidden ones included: an emoji takes up to a dozen. */
const SIGNS = 16;

/** A name or title: one line that says something. */
export function nameOf(text: string, longest: number): string {
  if (text.length > SIGNS * longest) throw invalid(`a name has more than ${longest} characters`);
  const name = textOf(plainLine(text), longest);
  if (!name) throw invalid("a name is missing");
  return name;
}
