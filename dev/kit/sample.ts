import { useLanguage } from "@/i18n/i18n";

/** Picks the sample text of the page's language: Russian is longer and shows what gets cut. */
export function useSample(): (en: string, ru: string) => string {
  const language = useLanguage();
  return (en, ru) => (language === "ru" ? ru : en);
}
