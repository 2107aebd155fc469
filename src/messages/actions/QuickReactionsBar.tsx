/*
 * Draws a row of buttons for common emojis and a last one that asks for the full picker. It keeps
 * no state and doesn't close the menu: what follows a press is up to the two callbacks, and
 * MenuContent closes after an emoji but stays open to show the picker.
 */
import { ChevronDown } from "lucide-react";
import { useContext } from "react";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { emojiFont } from "@/ui/emoji/emoji-font";
import { ContextMenuSheetContext } from "@/ui/menus/use-menu-root";

/**
 * Shown in this order. Each emoji is also the key of its button, so none may appear twice.
 */
export const QUICK_REACTIONS = ["👍", "👎", "❤️", "🔥", "🎉", "😁", "😢"] as const;

type Props = { onSelect: (emoji: string) => void; onExpand: () => void };

/**
 * In a popup the buttons have a fixed size; in a sheet they share the width evenly, up to a limit.
 */
const round = cn(
  "grid place-items-center rounded-full not-in-data-sheet:size-8 in-data-sheet:h-9.5 in-data-sheet:min-w-0 in-data-sheet:max-w-9.5 in-data-sheet:flex-1",
  focusRing,
);

/** The emojis that people react with most, and the way to all others. */
export function QuickReactionsBar({ onSelect, onExpand }: Props) {
  // A popup menu holds nothing but entries, for screen readers too; a sheet is a dialog.
  const role = useContext(ContextMenuSheetContext).isSheet ? undefined : "menuitem";
  // These are plain buttons, which is why the role has to be set by hand on each.
  return (
    <div
      data-quick-reactions
      className="flex items-center gap-0.5 in-data-sheet:justify-between in-data-sheet:px-3 in-data-sheet:pt-1 in-data-sheet:pb-3"
    >
      {QUICK_REACTIONS.map((emoji) => (
        <button
          key={emoji}
          type="button"
          role={role}
          onClick={() => onSelect(emoji)}
          className={cn(
            round,
            emojiFont,
            "text-xl leading-none transition-transform duration-150 in-data-sheet:text-2xl hover:scale-125 focus-visible:scale-125 motion-reduce:transform-none",
          )}
        >
          {emoji}
        </button>
      ))}
      <button
        type="button"
        role={role}
        aria-label="more-reactions"
        onClick={onExpand}
        className={cn(
          round,
          "in-data-sheet:bg-tint-hover text-muted-foreground hover:bg-tint-hover hover:text-foreground [&_svg]:size-4.5",
        )}
      >
        <ChevronDown />
      </button>
    </div>
  );
}
