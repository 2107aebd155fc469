import { Keyboard } from "lucide-react";
import type { MouseEvent } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { focusRing } from "@/ui/controls/styles";
import { BOT_BUTTON_CLASS } from "@/widgets/bot-controls/bot-button";
import type { BotKeyboard } from "./use-bot-keyboard";

type Props = { keyboard: BotKeyboard };

/** A press leaves the focus in the text: the first space of the next words would press once more. */
const keepFocus = (event: MouseEvent) => event.preventDefault();

export function BotKeyboardToggle({ keyboard: { isHidden, toggle } }: Props) {
  const translate = useTranslate();
  return (
    <IconButton
      icon={<Keyboard />}
      active={!isHidden}
      aria-pressed={!isHidden}
      title={translate(`ulmera.middle.composer.${isHidden ? "show" : "hide"}BotKeyboard`)}
      onMouseDown={keepFocus}
      onClick={toggle}
    />
  );
}

/** Answers that the bot suggests, under the input. */
export function BotKeyboardRows({ keyboard: { rows, isHidden, press } }: Props) {
  if (isHidden) return null;
  return (
    <div data-slot="bot-keyboard" className="mt-2 grid max-h-60 gap-1 overflow-y-auto">
      {rows.map(({ buttons }, row) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a row is its place
        <div key={row} className="grid auto-cols-fr grid-flow-col gap-1">
          {buttons.map((label, column) => (
            <button
              // biome-ignore lint/suspicious/noArrayIndexKey: two buttons may say the same
              key={column}
              type="button"
              onMouseDown={keepFocus}
              onClick={() => press(label)}
              className={cn(BOT_BUTTON_CLASS, focusRing)}
            >
              <span className="truncate">{label}</span>
            </button>
          ))}
        </div>
      ))}
    </div>
  );
}
