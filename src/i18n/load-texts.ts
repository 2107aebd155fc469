import { dictionaryOf, type Language, startLanguage } from "./language";

export type Dictionary = { language: Language; texts: object };

/** Nobody needs both dictionaries at once, and few texts of one at the start. */
const files = {
  en: { start: () => import("./texts-en.ts?start"), later: () => import("./texts-en.ts?later") },
  ru: { start: () => import("./texts-ru.ts?start"), later: () => import("./texts-ru.ts?later") },
};

/** What the first screens show, or the rest. */
export async function loadTexts(
  half: "start" | "later",
  language = dictionaryOf(startLanguage()),
): Promise<Dictionary> {
  return { language, texts: (await files[language][half]()).default };
}
