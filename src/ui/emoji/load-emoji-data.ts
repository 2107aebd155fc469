import { buildEmojiIndex, type EmojiIndex, type EmojiLanguage } from "./emoji-index";

// Each set is a file of its own that the page loads when somebody asks for it.
const sets = {
  en: () => import("emojibase-data/en/compact.json"),
  ru: () => import("emojibase-data/ru/compact.json"),
};
const groupNames = {
  en: () => import("emojibase-data/en/messages.json"),
  ru: () => import("emojibase-data/ru/messages.json"),
};

const indexes = new Map<EmojiLanguage, Promise<EmojiIndex>>();

/** The emoji index for a language tag; built once per language. */
export function loadEmojiData(languageTag: string): Promise<EmojiIndex> {
  const language = languageTag.startsWith("ru") ? "ru" : "en";
  const known = indexes.get(language);
  if (known) return known;
  const loading = load(language).catch((error) => {
    // Forgotten, so that the next opening tries again.
    indexes.delete(language);
    throw error;
  });
  indexes.set(language, loading);
  return loading;
}

async function load(language: EmojiLanguage): Promise<EmojiIndex> {
  const [localized, english, names] = await Promise.all([
    sets[language](),
    sets.en(),
    groupNames[language](),
  ]);
  return buildEmojiIndex(localized.default, english.default, names.default.groups, language);
}
