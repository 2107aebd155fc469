/*
 * Shows bot commands as rows of the popup, each with its slash, its description and the avatar of
 * its bot. As with mentions, the caller owns the active index and decides what a choice does.
 */
import { SquareSlash } from "lucide-react";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import type { PickerProps } from "./MentionPicker";
import { PickerPopup } from "./PickerPopup";
import { PickerRow } from "./PickerRow";
import type { SlashPickerItem } from "./picker-items";

/** The commands that the chat's bots understand. */
export function SlashCommandPicker(props: PickerProps<SlashPickerItem>) {
  const { anchor, items, activeIndex, onSelect, onHover } = props;
  // An empty popup would still show its surface over the composer.
  if (items.length === 0) return null;
  return (
    <PickerPopup anchor={anchor} activeIndex={activeIndex} label="/">
      {items.map((item, index) => (
        <PickerRow
          key={item.key}
          index={index}
          isActive={index === activeIndex}
          leading={item.bot ? <UserAvatar user={item.bot} size="sm" /> : <CommandBadge />}
          title={`/${item.name}`}
          trailing={item.description}
          onSelect={() => onSelect(item)}
          onHover={() => onHover(index)}
        />
      ))}
    </PickerPopup>
  );
}

/**
 * Takes the avatar's place when no user record was found for the command's bot.
 */
const CommandBadge = () => (
  <span className="grid size-8 shrink-0 place-items-center rounded-full bg-tint-pressed text-muted-foreground">
    <SquareSlash className="size-4" />
  </span>
);
