import { ulmera } from "@/client/current-client";
import { type Language, setLanguage, supportedLanguages, useLanguage } from "@/i18n/i18n";
import { SegmentedControl } from "@/ui/controls/SegmentedControl";

const options = supportedLanguages.map((code) => ({ value: code, label: code.toUpperCase() }));

/** Chooses the language of this device, and that in which the service writes to the user. */
export function LanguageSwitcher() {
  const choose = (locale: Language) => {
    void setLanguage(locale);
    // The screen has changed its language already; mails follow with the next choice.
    ulmera()
      .users.updateSettings({ locale })
      .catch(() => {});
  };
  return (
    <SegmentedControl value={useLanguage()} options={options} onChange={choose} className="grid" />
  );
}
