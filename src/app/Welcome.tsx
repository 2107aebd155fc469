/*
 * Draws a centered card with two rows of toggle buttons, one for the interface language and one
 * for the theme. Neither setting is kept in the component: a click writes to the shared setting,
 * and the hooks bring the result back as a new render that moves the pressed mark. A change made
 * elsewhere therefore shows here too.
 */
import { setLanguage, supportedLanguages, useLanguage, useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { BrandMark } from "@/ui/BrandMark";
import { resolvedTheme, themeChoice } from "@/ui/theme/theme";
import { THEMES, themeNames } from "@/ui/theme/themes";

/** What the page shows until there is a screen to sign in. */
export function Welcome() {
  const translate = useTranslate();
  const language = useLanguage();
  // The pressed mark follows resolvedTheme while a click writes themeChoice, so a button compares
  // itself with the theme that is in effect and not with the value that was last set.
  const theme = useValue(resolvedTheme);
  // Both rows are built from lists, supportedLanguages and themeNames, so a new entry there gets
  // its button without a change here. A theme also needs its label in THEMES, because the
  // translation key is put together from it.
  return (
    <main className="grid min-h-screen place-items-center bg-background p-6 text-foreground">
      <div className="flex w-full max-w-md flex-col items-center gap-6 rounded-2xl border border-border bg-card p-8">
        <BrandMark size={56} />
        <h1 className="font-title text-2xl font-bold">{translate("common.appName")}</h1>
        <fieldset className="flex gap-1">
          {supportedLanguages.map((code) => (
            <button
              key={code}
              type="button"
              aria-pressed={code === language}
              className="rounded-md px-3 py-1.5 text-xs font-bold uppercase text-muted-foreground aria-pressed:bg-secondary aria-pressed:text-foreground"
              onClick={() => void setLanguage(code)}
            >
              {code}
            </button>
          ))}
        </fieldset>
        <fieldset className="grid w-full grid-cols-3 gap-2">
          <legend className="mb-2 text-sm text-muted-foreground">
            {translate("ulmera.settings.appearance.theme.title")}
          </legend>
          {themeNames.map((name) => (
            <button
              key={name}
              type="button"
              aria-pressed={name === theme}
              className="truncate rounded-lg bg-secondary px-3 py-2 text-sm aria-pressed:bg-primary aria-pressed:text-primary-foreground"
              onClick={() => themeChoice.set(name)}
            >
              {translate(`ulmera.settings.appearance.theme.names.${THEMES[name].label}`)}
            </button>
          ))}
        </fieldset>
      </div>
    </main>
  );
}
