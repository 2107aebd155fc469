import { deviceTexts } from "@/lib/store/kept-texts";

/** A language that has a dictionary. */
export type Language = "ru" | "en";

export const supportedLanguages: readonly Language[] = ["ru", "en"];

/** Where this device remembers the choice. */
export const storedLanguageKey = "ulmera:language";

const browserLanguages = (): readonly string[] => globalThis.navigator?.languages ?? [];

/** A language as the browser's user writes it: who chose "en" in Britain gets British dates. */
export const withOwnRegion = (language: string): string =>
  browserLanguages().find((tag) => tag.toLowerCase().startsWith(`${language}-`)) ?? language;

/** The language chosen here before, else the browser's. May carry a region: "en-GB". */
export function startLanguage(): string {
  const stored = deviceTexts.read(storedLanguageKey);
  if (stored) return withOwnRegion(stored);
  return browserLanguages().find((tag) => /^(ru|en)\b/i.test(tag)) ?? "en";
}

/** The dictionary that a language, with or without a region, reads from. */
export const dictionaryOf = (language: string): Language => (/^ru\b/i.test(language) ? "ru" : "en");
