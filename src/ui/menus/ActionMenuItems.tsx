/*
 * Maps each item to the popup row of its kind. A group renders `ActionMenuItems` again inside a
 * submenu, so lists can nest to any depth. Choices of checks and plain actions run through one
 * shared handler, which also decides whether the menu stays open.
 */
import type { ActionMenuItem } from "./action-menu-items";
import { MenuItemContent } from "./MenuItemContent";
import {
  MenuCheckboxItem,
  MenuCustomRow,
  MenuItem,
  MenuLabel,
  MenuSeparator,
  MenuSub,
  MenuSubContent,
  MenuSubTrigger,
} from "./menu-rows";
import { actionMenuWidth } from "./styles";

/** Draws a list of items as the rows of a popup menu. */
export function ActionMenuItems({ items }: { items: readonly ActionMenuItem[] }) {
  return items.map((item, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the rows keep their places
    <MenuRow key={index} item={item} />
  ));
}

function MenuRow({ item }: { item: ActionMenuItem }) {
  // Radix closes a menu after a select event unless its default is prevented, so `keepOpen` works
  // by preventing it. The returned function is what the row gets as `onSelect`; the item's own
  // callback runs first and isn't given the event.
  const choose = (chosen: { keepOpen?: boolean; onSelect: () => void }) => (event: Event) => {
    chosen.onSelect();
    if (chosen.keepOpen) event.preventDefault();
  };
  switch (item.kind) {
    case "custom":
      return <MenuCustomRow>{item.render}</MenuCustomRow>;
    case "separator":
      return <MenuSeparator />;
    case "label":
      return <MenuLabel>{item.label}</MenuLabel>;
    case "group":
      return (
        <MenuSub>
          <MenuSubTrigger>
            <MenuItemContent icon={item.icon}>{item.label}</MenuItemContent>
          </MenuSubTrigger>
          <MenuSubContent className={actionMenuWidth}>
            <ActionMenuItems items={item.items} />
          </MenuSubContent>
        </MenuSub>
      );
    case "check":
      return (
        <MenuCheckboxItem checked={item.checked} onSelect={choose(item)}>
          <span className="min-w-0 flex-1 truncate">{item.label}</span>
        </MenuCheckboxItem>
      );
    // Whatever has none of the kinds above is a plain action, so a new kind without a case would
    // land here. `destructive` goes to the row as its variant and to the content, which colours
    // the icon and the label by it.
    default:
      return (
        <MenuItem
          variant={item.destructive ? "destructive" : "default"}
          disabled={item.disabled}
          onSelect={choose(item)}
        >
          <MenuItemContent icon={item.icon} trailing={item.trailing} destructive={item.destructive}>
            {item.label}
          </MenuItemContent>
        </MenuItem>
      );
  }
}
