import { storedLanguageKey } from "@/i18n/language";
import { themeStorageKey } from "@/ui/theme/themes";

/** Before anything else of the page looks: `lang=ru&theme=paper` in the address. */
const options = new URLSearchParams(location.search);
const stored = {
  [storedLanguageKey]: options.get("lang"),
  [themeStorageKey]: options.get("theme"),
};
for (const [key, value] of Object.entries(stored)) if (value) localStorage.setItem(key, value);
