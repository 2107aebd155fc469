import type { ActionMenuItem } from "./action-menu-items";
import {
  ContextMenuCheckboxItem,
  ContextMenuItem,
  ContextMenuLabel,
  ContextMenuSeparator,
  ContextMenuSub,
  ContextMenuSubContent,
  ContextMenuSubTrigger,
} from "./ContextMenu";
import {
  DropdownMenuCheckboxItem,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
} from "./DropdownMenu";
import { MenuItemContent } from "./MenuItemContent";

const families = {
  context: {
    Item: ContextMenuItem,
    CheckboxItem: ContextMenuCheckboxItem,
    Label: ContextMenuLabel,
    Separator: ContextMenuSeparator,
    Sub: ContextMenuSub,
    SubTrigger: ContextMenuSubTrigger,
    SubContent: ContextMenuSubContent,
  },
  dropdown: {
    Item: DropdownMenuItem,
    CheckboxItem: DropdownMenuCheckboxItem,
    Label: DropdownMenuLabel,
    Separator: DropdownMenuSeparator,
    Sub: DropdownMenuSub,
    SubTrigger: DropdownMenuSubTrigger,
    SubContent: DropdownMenuSubContent,
  },
};

export type MenuFamily = keyof typeof families;

type ActionMenuItemsProps = {
  items: readonly ActionMenuItem[];
  /** The family of the menu that the rows stand in. */
  prims: MenuFamily;
};

/** Draws a list of items as the rows of a popup menu. */
export function ActionMenuItems({ items, prims }: ActionMenuItemsProps) {
  return items.map((item, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the rows keep their places
    <MenuRow key={index} item={item} prims={prims} />
  ));
}

function MenuRow({ item, prims }: { item: ActionMenuItem; prims: MenuFamily }) {
  const { Item, CheckboxItem, Label, Separator, Sub, SubTrigger, SubContent } = families[prims];
  const choose = (chosen: { keepOpen?: boolean; onSelect: () => void }) => (event: Event) => {
    chosen.onSelect();
    if (chosen.keepOpen) event.preventDefault();
  };
  switch (item.kind) {
    case "custom":
      return (
        // biome-ignore lint/a11y: the block only keeps its clicks from what opened the menu
        <div onClick={(event) => event.stopPropagation()}>{item.render}</div>
      );
    case "separator":
      return <Separator />;
    case "label":
      return <Label className="font-normal normal-case tracking-normal">{item.label}</Label>;
    case "group":
      return (
        <Sub>
          <SubTrigger>
            <MenuItemContent icon={item.icon}>{item.label}</MenuItemContent>
          </SubTrigger>
          <SubContent className="w-56">
            <ActionMenuItems items={item.items} prims={prims} />
          </SubContent>
        </Sub>
      );
    case "check":
      return (
        <CheckboxItem checked={item.checked} onSelect={choose(item)}>
          <span className="min-w-0 flex-1 truncate">{item.label}</span>
        </CheckboxItem>
      );
    default:
      return (
        <Item
          variant={item.destructive ? "destructive" : "default"}
          disabled={item.disabled}
          onSelect={choose(item)}
        >
          <MenuItemContent icon={item.icon} trailing={item.trailing}>
            {item.label}
          </MenuItemContent>
        </Item>
      );
  }
}
