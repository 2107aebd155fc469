/*
 * Draws a button with a large emoji above a name that is cut off when too long.
 */
import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { emojiFont } from "@/ui/emoji/emoji-font";

/**
 * All other button props reach the element, so a popover can use the tile as its trigger. The
 * emoji is hidden from screen readers, which leaves the name or an aria-label to speak for it.
 */
type Props = ComponentProps<"button"> & { emoji: string; name: string };

/** A button of the soundboard. */
export const SoundTile = ({ emoji, name, className, ...props }: Props) => (
  <button
    type="button"
    className={cn(
      "relative grid min-w-0 justify-items-center gap-1 rounded-lg bg-tint-hover px-1 pt-2.5 pb-1.75 transition-transform duration-100 hover:bg-tint-pressed disabled:pointer-events-none disabled:opacity-50",
      focusRing,
      className,
    )}
    {...props}
  >
    <span aria-hidden="true" className={cn("text-[1.625rem] leading-7.5", emojiFont)}>
      {emoji}
    </span>
    <span className="w-full truncate px-0.5 text-center text-2xs leading-4">{name}</span>
  </button>
);
