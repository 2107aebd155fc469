/*
 * Shows mention proposals as rows of a popup, people with their avatar and roles with a badge. It
 * keeps no state: the active index comes in through the props, and a row's click or hover goes
 * back out with its item or index. PickerProps is generic so that the list of commands can take
 * the same props for its own items.
 */
import { AtSign } from "lucide-react";
import type { CSSProperties, RefObject } from "react";
import { activeCustomStatus } from "@/text/presence";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { PickerPopup } from "./PickerPopup";
import { PickerRow } from "./PickerRow";
import type { MentionPickerItem } from "./picker-items";

export type PickerProps<Item> = {
  anchor: RefObject<HTMLElement | null>;
  items: readonly Item[];
  activeIndex: number;
  onSelect: (item: Item) => void;
  onHover: (index: number) => void;
};

/** Whom a mention may be meant for. */
export function MentionPicker(props: PickerProps<MentionPickerItem>) {
  const { anchor, items, activeIndex, onSelect, onHover } = props;
  // The popup is mounted only while there are rows, so it measures its anchor anew each time the
  // list opens.
  if (items.length === 0) return null;
  return (
    <PickerPopup anchor={anchor} activeIndex={activeIndex} label="@">
      {items.map((item, index) => {
        const { key, title, subtitle, user, color } = item;
        const emoji = activeCustomStatus(user)?.emoji;
        return (
          <PickerRow
            key={key}
            index={index}
            isActive={index === activeIndex}
            leading={
              user ? <UserAvatar user={user} size="sm" showPresence /> : <RoleBadge color={color} />
            }
            title={emoji ? `${title} ${emoji}` : title}
            titleStyle={color ? inkOf(color) : undefined}
            trailing={subtitle}
            onSelect={() => onSelect(item)}
            onHover={() => onHover(index)}
          />
        );
      })}
    </PickerPopup>
  );
}

/**
 * The cast is needed because CSSProperties has no key for a custom property.
 */
const inkOf = (color: string) => ({ "--c": color }) as CSSProperties;

/**
 * A role without a colour passes undefined, which brings in the default; its title then gets no
 * style.
 */
function RoleBadge({ color = "hsl(var(--primary-text))" }: { color?: string }) {
  return (
    <span
      className="ink grid size-8 shrink-0 place-items-center rounded-full ink-ground"
      style={inkOf(color)}
    >
      <AtSign className="size-4" />
    </span>
  );
}
