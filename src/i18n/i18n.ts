import i18next from "i18next";
import { initReactI18next, useTranslation } from "react-i18next";
import { ValueStore } from "@/lib/store/value-store";
import { en, ru } from "./dictionaries";
import type { TextKey } from "./keys";

export type Language = "ru" | "en";
export type TextValues = Record<string, string | number>;

export const supportedLanguages: readonly Language[] = ["ru", "en"];

const storedLanguageKey = "ulmera:language";

const browserLanguages = (): readonly string[] => globalThis.navigator?.languages ?? [];

/** A language as the browser's user writes it: who chose "en" in Britain gets British dates. */
const withOwnRegion = (language: string): string =>
  browserLanguages().find((tag) => tag.toLowerCase().startsWith(`${language}-`)) ?? language;

/** The language chosen here before, else the browser's. May carry a region: "en-GB". */
function startLanguage(): string {
  try {
    const stored = globalThis.localStorage?.getItem(storedLanguageKey);
    if (stored) return withOwnRegion(stored);
  } catch {
    // Storage is switched off: the browser's language decides each time.
  }
  return browserLanguages().find((tag) => /^(ru|en)\b/i.test(tag)) ?? "en";
}

void i18next.use(initReactI18next).init({
  resources: { ru: { translation: ru }, en: { translation: en } },
  lng: startLanguage(),
  fallbackLng: "en",
  supportedLngs: [...supportedLanguages],
  nonExplicitSupportedLngs: true,
  // Keys are flat and contain dots and colons.
  keySeparator: false,
  nsSeparator: false,
  // React escapes what it draws; doing it here too would show "&amp;" in people's names.
  interpolation: { escapeValue: false },
  initAsync: false,
});

/** What derived values that hold texts have read, and are worked out again for. */
const shownLanguage = new ValueStore(i18next.language);

const markLanguage = () => {
  shownLanguage.set(i18next.language);
  if (typeof document !== "undefined") document.documentElement.lang = resolvedLanguage();
};
i18next.on("languageChanged", markLanguage);
markLanguage();

/** The text of a key in the current language; `count` selects the plural form. */
export function translate(key: TextKey, values?: TextValues): string {
  shownLanguage.get();
  return i18next.t(key, values ?? {});
}

/** The requested language with its region, for dates, numbers and the account's `locale`. */
export function currentLanguage(): string {
  return shownLanguage.get();
}

/** The dictionary in use, for switches, emoji names and news. */
export function resolvedLanguage(): Language {
  shownLanguage.get();
  return i18next.resolvedLanguage === "ru" ? "ru" : "en";
}

/** Switches every mounted screen at once and remembers the choice on this device. */
export async function setLanguage(language: Language): Promise<void> {
  try {
    globalThis.localStorage?.setItem(storedLanguageKey, language);
  } catch {
    // The choice then lasts until the page is closed.
  }
  await i18next.changeLanguage(withOwnRegion(language));
}

// A choice made in another tab counts here as well.
if (typeof window !== "undefined") {
  window.addEventListener("storage", ({ key, newValue }) => {
    if (key === storedLanguageKey && newValue) void i18next.changeLanguage(withOwnRegion(newValue));
  });
}

/** Calls back now and after every change of the language; returns the unsubscribe function. */
export function onLanguageReady(listener: () => void): () => void {
  i18next.on("languageChanged", listener);
  listener();
  return () => i18next.off("languageChanged", listener);
}

/** `translate` for components: they draw anew when the language changes. */
export function useTranslate(): typeof translate {
  useTranslation();
  return translate;
}

/** `resolvedLanguage` for components. */
export function useLanguage(): Language {
  useTranslation();
  return resolvedLanguage();
}
