/*
 * Draws a sticky bar with three groups of buttons that choose the theme, the language and the text
 * size. The current values live outside the bar: hooks read them, a click calls the matching
 * setter, and the pressed button moves once the hooks deliver the new value.
 */
import { setLanguage, supportedLanguages, useLanguage, useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { Button } from "@/ui/controls/Button";
import { setTextScale, textScaleStore } from "@/ui/theme/text-scale";
import { themeChoice } from "@/ui/theme/theme";
import { THEMES, themeNames } from "@/ui/theme/themes";

/**
 * A size shows as pressed only if the stored number strictly equals one of these; at 1.1 no button
 * would be pressed.
 */
const textScales = [0.85, 1, 1.3];

/** Switches the theme, the language and the text size of the page. */
export function KitBar() {
  const translate = useTranslate();
  const language = useLanguage();
  const theme = useValue(themeChoice);
  const textScale = useValue(textScaleStore);
  return (
    <nav
      aria-label="Kit"
      className="sticky top-0 z-20 flex gap-4 overflow-x-auto border-border border-b bg-background p-2"
    >
      <Choice
        options={themeNames}
        value={theme}
        label={(name) => translate(`ulmera.settings.appearance.theme.names.${THEMES[name].label}`)}
        onChoose={(name) => themeChoice.set(name)}
      />
      <Choice
        options={supportedLanguages}
        value={language}
        label={(code) => code.toUpperCase()}
        onChoose={(code) => void setLanguage(code)}
      />
      <Choice options={textScales} value={textScale} label={String} onChoose={setTextScale} />
    </nav>
  );
}

/**
 * value is unknown because it is only compared with the options, so a caller may pass a type wider
 * than Value.
 */
type ChoiceProps<Value> = {
  options: readonly Value[];
  value: unknown;
  label: (value: Value) => string;
  onChoose: (value: Value) => void;
};

/**
 * Options are limited to strings and numbers because each one doubles as a React key; they must
 * therefore be unique.
 */
function Choice<Value extends string | number>({
  options,
  value,
  label,
  onChoose,
}: ChoiceProps<Value>) {
  return (
    <div className="flex gap-0.5">
      {options.map((option) => (
        <Button
          key={option}
          size="xs"
          variant={option === value ? "secondary" : "ghost"}
          aria-pressed={option === value}
          onClick={() => onChoose(option)}
        >
          {label(option)}
        </Button>
      ))}
    </div>
  );
}
