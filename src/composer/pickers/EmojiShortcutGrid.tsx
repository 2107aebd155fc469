/*
 * Draws the emoji that match a shortcut as a grid in a portal on the body. The caller owns the
 * items, the active index and what a choice does; clicks and pointer moves only report back to it.
 * Preventing the default of mouse down leaves the focus where the word is typed. The eight columns
 * of the class list have to agree with EMOJI_SHORTCUT_COLUMNS, or the up and down keys would land
 * beside the emoji above or below.
 */
import { useLayoutEffect, useRef } from "react";
import { createPortal } from "react-dom";
import { useTranslate } from "@/i18n/i18n";
import { clamp } from "@/lib/clamp";
import { cn } from "@/ui/cn";
import { emojiFont } from "@/ui/emoji/emoji-font";
import { popupSurface } from "@/ui/menus/styles";
import { optionId } from "./list-keys";
import type { EmojiShortcutItem } from "./picker-items";

const gap = 6;
const margin = 8;

type EmojiShortcutGridProps = {
  /** Where the shortcut is being typed. */
  rect: DOMRect;
  items: readonly EmojiShortcutItem[];
  activeIndex: number;
  onSelect: (item: EmojiShortcutItem) => void;
  onHover: (index: number) => void;
};

/** Emoji whose names match a word typed behind a colon, beside that word. */
export function EmojiShortcutGrid(props: EmojiShortcutGridProps) {
  const { rect, items, activeIndex, onSelect, onHover } = props;
  const translate = useTranslate();
  const grid = useRef<HTMLDivElement>(null);
  const count = items.length;

  // biome-ignore lint/correctness/useExhaustiveDependencies: more emoji make it higher
  useLayoutEffect(() => {
    // The grid must be in the document before its size can be read, and a layout effect moves it
    // before the browser paints. A ninth item adds a row, so the place depends on the count too.
    if (grid.current) placeBeside(grid.current, rect);
  }, [rect, count]);
  useLayoutEffect(() => {
    grid.current
      ?.querySelector(`[data-idx="${activeIndex}"]`)
      ?.scrollIntoView({ block: "nearest" });
  }, [activeIndex]);

  // Stands behind the hooks, which React needs in the same order on each render. The ref is null
  // then, and both effects do nothing.
  if (count === 0) return null;
  return createPortal(
    <div
      ref={grid}
      role="listbox"
      tabIndex={-1}
      aria-label={translate("ulmera.middle.symbol.searchEmoji")}
      data-state="open"
      className={cn(
        popupSurface,
        "popup-motion fixed z-(--level-popup) grid max-h-56 w-84 max-w-[calc(100vw-1rem)] origin-bottom-left grid-cols-8 overflow-y-auto p-1.5",
      )}
      onMouseDown={(event) => event.preventDefault()}
    >
      {items.map((item, index) => (
        <button
          key={item.key}
          type="button"
          role="option"
          tabIndex={-1}
          id={optionId(index)}
          data-idx={index}
          title={item.label}
          aria-selected={index === activeIndex}
          className={cn(
            "aspect-square rounded-md text-xl leading-none",
            emojiFont,
            index === activeIndex && "bg-tint-pressed",
          )}
          onClick={() => onSelect(item)}
          onMouseMove={index === activeIndex ? undefined : () => onHover(index)}
        >
          {item.emoji}
        </button>
      ))}
    </div>,
    document.body,
  );
}

/** Above the word, or below it where there is no room. */
function placeBeside(grid: HTMLElement, word: DOMRect): void {
  const { offsetWidth: width, offsetHeight: height } = grid;
  // With a height of 200, a word at 300 gives 94 and the grid stands above; a word at 150 gives
  // -56, less than the margin, so it goes below.
  const above = word.top - gap - height;
  grid.style.top = `${above >= margin ? above : word.bottom + gap}px`;
  grid.style.left = `${clamp(word.left, margin, window.innerWidth - width - margin)}px`;
}
