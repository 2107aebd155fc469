/*
 * Shows the keys of one action in a read-only field that takes a key press instead of text. Focus
 * starts the capture, a usable press ends it and goes to the parent, and the parent's override
 * then comes back as the shown value. The row stores no keys itself, only whether its field is in
 * use and whether it is waiting for a press.
 */
import { type KeyboardEvent, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { comboFromKeyEvent, type HotkeyAction } from "@/shell/navigation/hotkeys";
import { Badge } from "@/ui/controls/Badge";
import { Button } from "@/ui/controls/Button";
import { Input } from "@/ui/controls/Input";
import { useEscape } from "@/ui/history/escape";

const texts = "ulmera.settings.hotkeys";

type Props = {
  action: HotkeyAction;
  /** The keys that the user chose instead of the usual ones. */
  override: string | undefined;
  disabled: boolean;
  onChange: (combo: string) => void;
  onReset: () => void;
};

/** The keys of one action. While its field has the focus, whatever is pressed becomes them. */
export function HotkeyRow({ action, override, disabled, onChange, onReset }: Props) {
  const translate = useTranslate();
  // Kept apart from isCapturing: after a combo is taken the field is still in use, so Escape still
  // belongs to it, but it no longer asks for keys.
  const [isInUse, setInUse] = useState(false);
  const [isCapturing, setCapturing] = useState(false);
  const label = translate(`${texts}.actions.${action.actionKey}`);
  const listen = (isOn: boolean) => {
    setInUse(isOn);
    setCapturing(isOn);
  };
  // It leaves the field first, though not the row, and the settings with the next press.
  useEscape("editor", isInUse, () => listen(false));

  const capture = (event: KeyboardEvent<HTMLInputElement>) => {
    // Works on the browser's own event, not on React's wrapper around it.
    const combo = comboFromKeyEvent(event.nativeEvent);
    // Nobody is caught here who goes through the page by keyboard.
    if (combo === "Tab" || combo === "Shift+Tab" || combo === "Escape") return;
    // These two come before the check for null, so a press that makes no combo is also kept from
    // the browser and from handlers further up.
    event.preventDefault();
    event.stopPropagation();
    // A key held down repeats its event; without this check one long press would save the same
    // combo many times.
    if (combo === null || event.repeat) return;
    // Escape clears both flags while the input may keep the focus. A press after that is still
    // taken, and this lets the next Escape end the use of the field again.
    setInUse(true);
    // Swaps the prompt for the actual keys. The focus stays, so another press replaces the combo
    // without a new click.
    setCapturing(false);
    onChange(combo);
  };
  return (
    <div className="flex min-h-13 flex-wrap items-center gap-x-3 gap-y-1 py-2">
      <div className="min-w-0 flex-1 basis-36">
        <p className="flex flex-wrap items-center gap-x-2">
          {label}
          {override !== undefined && (
            <Badge variant="quiet" className="h-4 text-foreground uppercase tracking-wider">
              {translate(`${texts}.customBadge`)}
            </Badge>
          )}
        </p>
        {override !== undefined && (
          <p className="text-muted-foreground text-xs">
            {translate(`${texts}.defaultCombo`, { combo: action.defaultCombo })}
          </p>
        )}
      </div>
      <div className="ml-auto flex items-center gap-1 max-sm:w-full">
        <Input
          readOnly
          disabled={disabled}
          value={isCapturing ? translate(`${texts}.pressKeys`) : (override ?? action.defaultCombo)}
          aria-label={translate(`${texts}.shortcutAriaLabel`, { action: label })}
          onFocus={() => listen(true)}
          onBlur={() => listen(false)}
          onKeyDown={capture}
          className="w-44 max-sm:flex-1 cursor-pointer text-center font-mono text-xs caret-transparent"
        />
        <Button
          variant="ghost"
          size="sm"
          disabled={disabled || override === undefined}
          onClick={onReset}
          className="-mr-3"
        >
          {translate(`${texts}.resetAction`)}
        </Button>
      </div>
    </div>
  );
}
