import { untilIdle } from "@/lib/idle";

/** A beginning says enough about its language, and each guess costs the length of the text. */
const guessedFrom = 2000;
const mostKept = 200;

/** By language and text: what was found, as markup. */
const known = new Map<string, string>();

/**
 * Code as markup with its parts marked; null when it stays plain. The highlighter writes the markup,
 * and every character of the code in it is escaped.
 */
export async function highlightedCode(text: string, language: string): Promise<string | null> {
  const key = `${language}\n${text}`;
  const found = known.get(key);
  if (found !== undefined) return found;
  try {
    // The code can be read without colours, and they take longer than drawing the whole chat.
    await untilIdle();
    const { default: highlighter } = await import("highlight.js/lib/common");
    const wanted = highlighter.getLanguage(language)
      ? language
      : highlighter.highlightAuto(text.slice(0, guessedFrom)).language;
    if (!wanted) return null;
    const { value } = highlighter.highlight(text, { language: wanted });
    if (known.size >= mostKept) known.clear();
    known.set(key, value);
    return value;
  } catch {
    // Without it the code is as readable as any other text.
    return null;
  }
}

/** What was found before, so that code drawn again doesn't flash. */
export const knownHighlight = (text: string, language: string): string | null =>
  known.get(`${language}\n${text}`) ?? null;
