/*
 * Shows a button for an emoji next to a field for a short text. It keeps neither value: both come
 * in as props, and each edit goes out through onEmoji or onText, so nothing changes on screen
 * until the owner passes the new value back. Its only state is whether the emoji picker is open.
 */
import { Smile, X } from "lucide-react";
import { useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { Input } from "@/ui/controls/Input";
import { focusRing } from "@/ui/controls/styles";
import { EmojiPicker } from "@/ui/emoji/EmojiPicker";
import { emojiFont } from "@/ui/emoji/emoji-font";
import {
  ResponsivePopover,
  ResponsivePopoverContent,
  ResponsivePopoverTrigger,
} from "@/ui/menus/ResponsivePopover";

/** As many as the service takes. */
export const STATUS_TEXT_MAX = 64;

type Props = {
  emoji: string;
  text: string;
  /** An emoji was chosen, or cleared. */
  onEmoji: (emoji: string) => void;
  /**
   * Gets the whole text at each change, untrimmed, not just what was added.
   */
  onText: (text: string) => void;
};

/** Where a person says in an emoji and a few words what they are doing. */
export function CustomStatusLine({ emoji, text, onEmoji, onText }: Props) {
  const t = useTranslate();
  const [isChoosing, setChoosing] = useState(false);
  const label = t("ulmera.left.statusPopover.customTitle");
  // Each pick closes the picker, so changing the emoji again means opening it anew.
  const choose = (chosen: string) => {
    setChoosing(false);
    onEmoji(chosen);
  };
  // The button that clears the emoji lies beside the trigger, not inside it: HTML allows no button
  // within a button, and a press would reach the trigger too. Its circle is 16px wide at the
  // default root size, but the invisible layer around it adds 6px on each side, which makes 28px
  // to press.
  return (
    <div className="flex items-center gap-2">
      <span className="relative flex shrink-0">
        <ResponsivePopover open={isChoosing} onOpenChange={setChoosing}>
          <ResponsivePopoverTrigger
            aria-label={label}
            className={cn(
              "touchable grid size-8 place-items-center rounded-md bg-tint-hover text-muted-foreground hover:bg-tint-pressed in-data-sheet:size-11",
              focusRing,
            )}
          >
            {emoji ? (
              <span className={cn("text-lg leading-none", emojiFont)}>{emoji}</span>
            ) : (
              <Smile aria-hidden="true" className="size-4 stroke-2" />
            )}
          </ResponsivePopoverTrigger>
          <ResponsivePopoverContent label={label} side="top" align="start" className="w-auto p-2">
            <EmojiPicker
              compact
              onSelect={choose}
              className="in-data-sheet:w-full in-data-sheet:max-w-none"
            />
          </ResponsivePopoverContent>
        </ResponsivePopover>
        {emoji && (
          <button
            type="button"
            aria-label={t("ulmera.left.statusPopover.clear")}
            onClick={() => onEmoji("")}
            className={cn(
              "absolute -top-1.5 -right-1.5 grid size-4 place-items-center rounded-full bg-muted-foreground text-background after:absolute after:-inset-1.5",
              focusRing,
            )}
          >
            <X aria-hidden="true" className="size-2.5 stroke-3" />
          </button>
        )}
      </span>
      <Input
        value={text}
        maxLength={STATUS_TEXT_MAX}
        aria-label={label}
        placeholder={t("ulmera.left.statusPopover.placeholder")}
        onChange={({ target }) => onText(target.value)}
      />
    </div>
  );
}
