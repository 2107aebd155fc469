import { currentLanguage, resolvedLanguage } from "@/i18n/i18n";

/**
 * Platform formatters are slow to make and are asked for with every row of a list: `make` runs once
 * per language.
 */
export function perLanguage<Formatters>(make: (language: string) => Formatters): () => Formatters {
  let language: string | null = null;
  let formatters: Formatters;
  return () => {
    const current = currentLanguage();
    if (current !== language) {
      formatters = make(isLanguageTag(current) ? current : resolvedLanguage());
      language = current;
    }
    return formatters;
  };
}

/** The language may come from the device's storage, and formatters throw on a malformed one. */
function isLanguageTag(language: string): boolean {
  try {
    return Intl.getCanonicalLocales(language).length > 0;
  } catch {
    return false;
  }
}
