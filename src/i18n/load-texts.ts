import { dictionaryOf, type Language, startLanguage } from "./language";

export type Dictionary = { language: Language; texts: object };

const files = { en: () => import("./texts-en"), ru: () => import("./texts-ru") };

/** Nobody needs both dictionaries at once, and they are large. */
export async function loadTexts(language = dictionaryOf(startLanguage())): Promise<Dictionary> {
  return { language, texts: (await files[language]()).default };
}
