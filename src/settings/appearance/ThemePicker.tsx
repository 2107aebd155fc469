/*
 * Shows the themes as two grids of cards, dark ones first, with a switch for following the system.
 * Cards and switch write to the same themeChoice store, which holds a theme name or "system". Both
 * grids share one radio group, so a pick in one clears the pick in the other.
 */
import { RadioGroup } from "radix-ui";
import { useEffect, useId, useRef } from "react";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { Switch } from "@/ui/controls/Switch";
import { resolvedTheme, themeChoice } from "@/ui/theme/theme";
import { THEMES, type ThemeName, themeNames } from "@/ui/theme/themes";
import { SettingsBlock } from "@/widgets/settings-shell/SettingsBlock";
import { ThemeCard } from "./ThemeCard";

/**
 * Split once when the module loads; each name lands in exactly one of the two lists.
 */
const darkThemes = themeNames.filter((name) => THEMES[name].dark);
const lightThemes = themeNames.filter((name) => !THEMES[name].dark);

/** The colours of the app: one of ours, or whatever the system likes at the time. */
export function ThemePicker() {
  const translate = useTranslate();
  const choice = useValue(themeChoice);
  const switchId = useId();
  /** Comes back when the system's taste is switched off again. */
  const lastChosen = useRef<ThemeName>(null);
  // "system" is skipped so that the ref keeps the last real theme while the switch is on.
  useEffect(() => {
    if (choice !== "system") lastChosen.current = choice;
  }, [choice]);

  // Switching off restores the theme picked before. If the page was opened with "system" already
  // chosen, the ref is still null, and the current value of resolvedTheme becomes the choice.
  const follow = (isSystem: boolean) =>
    themeChoice.set(isSystem ? "system" : (lastChosen.current ?? resolvedTheme.get()));

  // While the choice is "system" it equals no name, so no card is marked active.
  const cards = (names: readonly ThemeName[]) => (
    <div className="grid grid-cols-2 gap-3 @lg:grid-cols-4">
      {names.map((name) => (
        <ThemeCard key={name} name={name} active={name === choice} />
      ))}
    </div>
  );
  return (
    <SettingsBlock
      title={translate("ulmera.settings.appearance.theme.title")}
      control={
        <label
          htmlFor={switchId}
          className="flex cursor-pointer items-center gap-2.5 text-muted-foreground text-sm"
        >
          {translate("ulmera.settings.appearance.theme.autoLabel")}
          <Switch id={switchId} checked={choice === "system"} onCheckedChange={follow} />
        </label>
      }
    >
      <RadioGroup.Root
        aria-label={translate("ulmera.settings.appearance.theme.title")}
        value={choice}
        onValueChange={(name) => themeChoice.set(name as ThemeName)}
        className="@container"
      >
        {cards(darkThemes)}
        <hr className="my-3.5 border-border" />
        {cards(lightThemes)}
      </RadioGroup.Root>
    </SettingsBlock>
  );
}
