import type { KeyboardEvent, ReactNode } from "react";
import type { ActionMenuItem } from "./action-menu-items";
import { MenuItemContent } from "./MenuItemContent";
import {
  MenuCheckboxItem,
  MenuItem,
  MenuLabel,
  MenuSeparator,
  MenuSub,
  MenuSubContent,
  MenuSubTrigger,
  useMenu,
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
  const choose = (chosen: { keepOpen?: boolean; onSelect: () => void }) => (event: Event) => {
    chosen.onSelect();
    if (chosen.keepOpen) event.preventDefault();
  };
  switch (item.kind) {
    case "custom":
      return <CustomRow>{item.render}</CustomRow>;
    case "separator":
      return <MenuSeparator />;
    case "label":
      return (
        <MenuLabel className="font-normal normal-case tracking-normal">{item.label}</MenuLabel>
      );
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
    default:
      return (
        <MenuItem
          variant={item.destructive ? "destructive" : "default"}
          disabled={item.disabled}
          onSelect={choose(item)}
        >
          <MenuItemContent icon={item.icon} trailing={item.trailing}>
            {item.label}
          </MenuItemContent>
        </MenuItem>
      );
  }
}

const control = "input, button, [role='slider']";

/** Free content: the arrow keys of the menu lead to its first control and on to the next row. */
function CustomRow({ children }: { children: ReactNode }) {
  const { Primitive } = useMenu();
  const handleKey = (event: KeyboardEvent<HTMLElement>) => {
    // The menu would take the keys of the control for its own.
    event.stopPropagation();
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!step) return;
    event.preventDefault();
    const menu = event.currentTarget.closest("[role='menu']");
    const rows = [...(menu?.querySelectorAll<HTMLElement>("[role^='menuitem']") ?? [])];
    const row = rows.findIndex((element) => element.contains(event.currentTarget));
    rows[row + step]?.focus();
  };
  return (
    <Primitive.Item
      className="outline-hidden focus-visible:shadow-none"
      onSelect={(event) => event.preventDefault()}
      // The menu would take the focus out of the control at every move of the mouse.
      onPointerMove={(event) => event.preventDefault()}
      onPointerLeave={(event) => event.preventDefault()}
      onFocus={({ target, currentTarget }) => {
        if (target === currentTarget) currentTarget.querySelector<HTMLElement>(control)?.focus();
      }}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the control */}
      <div onKeyDown={handleKey}>{children}</div>
    </Primitive.Item>
  );
}
