import i18next from "i18next";
import { initReactI18next, useTranslation } from "react-i18next";
import { deviceTexts } from "@/lib/store/kept-texts";
import { ValueStore } from "@/lib/store/value-store";
import { loadWantedCode } from "@/lib/wanted-code";
import type { TextKey } from "./keys";
import {
  dictionaryOf,
  type Language,
  startLanguage,
  storedLanguageKey,
  supportedLanguages,
  withOwnRegion,
} from "./language";
import { type Dictionary, loadTexts } from "./load-texts";
import { startTexts } from "./start-texts";

export { type Language, supportedLanguages } from "./language";
export type TextValues = Record<string, string | number>;

void i18next.use(initReactI18next).init({
  resources: startTexts,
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

/** To be called with the first texts of the language in use before anything is drawn. */
export function addTexts({ language, texts }: Dictionary): void {
  i18next.addResourceBundle(language, "translation", texts, true);
}

const complete = new Set<string>(Object.keys(startTexts));

/** Brings the texts that the first screens don't show; whatever else is drawn waits for them. */
export async function completeTexts(language = dictionaryOf(i18next.language)): Promise<void> {
  if (complete.has(language)) return;
  addTexts(await loadTexts("later", language));
  complete.add(language);
}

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
  return dictionaryOf(i18next.language);
}

let lastChoice = "";

async function changeTo(language: string): Promise<void> {
  lastChoice = language;
  const wanted = dictionaryOf(language);
  const loadStart = async () => {
    if (!complete.has(wanted)) addTexts(await loadTexts("start", wanted));
  };
  await loadWantedCode(() => Promise.all([loadStart(), completeTexts(wanted)]));
  // Somebody who changed their mind meanwhile had the other texts at hand.
  if (lastChoice === language) await i18next.changeLanguage(withOwnRegion(language));
}

/** Switches every mounted screen at once and remembers the choice on this device. */
export async function setLanguage(language: Language): Promise<void> {
  deviceTexts.write(storedLanguageKey, language);
  await changeTo(language);
}

// A choice made in another tab counts here as well.
if (typeof window !== "undefined") {
  window.addEventListener("storage", ({ key, newValue }) => {
    if (key === storedLanguageKey && newValue) void changeTo(newValue);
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
