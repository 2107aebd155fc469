/*
 * Draws one theme as a radio item: a miniature chat on top, the translated name below, and a check
 * mark on the active one. It has to stand inside a RadioGroup.Root, which takes the item's value
 * when the user picks it. The active flag comes from the parent and drives the ring and the check
 * mark, while the radio's own checked state follows the value of the group, so the parent must
 * derive both from the same choice.
 */
import { Check } from "lucide-react";
import { RadioGroup } from "radix-ui";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { THEMES, type ThemeName } from "@/ui/theme/themes";

type Props = { name: ThemeName; active: boolean };

/** One of the themes to choose from: shows a small chat in its colours. */
export function ThemeCard({ name, active }: Props) {
  const translate = useTranslate();
  // The label is not shown as it is: it forms the last part of a translation key.
  const { label, className } = THEMES[name];
  return (
    <RadioGroup.Item
      value={name}
      data-slot="theme-card"
      className={cn(
        "rounded-2xl p-1 text-left transition-colors duration-150 hover:bg-tint-hover",
        focusRing,
        active ? "inset-ring-2 inset-ring-primary-text" : "inset-ring-1 inset-ring-border",
      )}
    >
      <MiniatureChat theme={className} />
      <span className="flex h-7 items-center justify-between gap-1 px-2 pt-0.5 font-semibold text-[0.8125rem]">
        <span className="truncate">
          {translate(`ulmera.settings.appearance.theme.names.${label}`)}
        </span>
        {active && (
          <span className="grid size-4.5 shrink-0 place-items-center rounded-full bg-primary text-primary-foreground">
            <Check className="size-3" />
          </span>
        )}
      </span>
    </RadioGroup.Item>
  );
}

/**
 * Shared by the three message bubbles, which add their own place, size and colour.
 */
const part = "absolute rounded-sm";

/** In px, as a picture: it stays the same when the text grows. */
function MiniatureChat({ theme }: { theme: string }) {
  // Built from spans because it sits inside the button that RadioGroup.Item renders, where block
  // elements such as div are not valid. The theme class is on the outermost span, so the colours
  // inside are those of this card's theme.
  return (
    <span
      className={cn(
        theme,
        "relative block h-[92px] overflow-hidden rounded-xl bg-chat-background inset-ring-1 inset-ring-foreground/6",
      )}
    >
      <span className="absolute top-[29px] left-[10px] size-[12px] rounded-full bg-peer-4" />
      <span className={cn(part, "top-[12px] left-[27px] h-[13px] w-[42%] bg-bubble-other")} />
      <span className={cn(part, "top-[28px] left-[27px] h-[13px] w-[30%] bg-bubble-other")} />
      <span className={cn(part, "top-[45px] right-[10px] h-[13px] w-[44%] bg-primary")} />
      <span className="absolute inset-x-[8px] bottom-[8px] h-[16px] rounded-md bg-island inset-ring-1 inset-ring-island-edge/70">
        <span className="absolute top-[4px] right-[4px] size-[8px] rounded-full bg-accent" />
      </span>
    </span>
  );
}
