import { Fragment } from "react";
import type { ActionMenuItem } from "./action-menu-items";
import { MenuItemContent } from "./MenuItemContent";
import { SheetCaption, SheetCheckRow, SheetLine, SheetRow } from "./SheetMenu";

type ActionSheetItemsProps = {
  items: readonly ActionMenuItem[];
  close: () => void;
  /** The items of a section: a section inside it gets no line of its own. */
  nested?: boolean;
};

/** A line sets a section off from what stands above and below it; a separator is one already. */
function hasLineBetween(
  above: ActionMenuItem | undefined,
  item: ActionMenuItem,
  nested: boolean,
): boolean {
  if (!above || above.kind === "separator" || item.kind === "separator") return false;
  return item.kind === "group" ? !nested : above.kind === "group";
}

/** Draws a list of items as the rows of a bottom sheet. */
export function ActionSheetItems({ items, close, nested = false }: ActionSheetItemsProps) {
  return items.map((item, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the rows keep their places
    <Fragment key={index}>
      {hasLineBetween(items[index - 1], item, nested) && <SheetLine />}
      <ActionSheetRow item={item} close={close} />
    </Fragment>
  ));
}

type RowProps = { item: ActionMenuItem; close: () => void };

function ActionSheetRow({ item, close }: RowProps) {
  switch (item.kind) {
    case "custom":
      return <div>{item.render}</div>;
    case "separator":
      return <SheetLine />;
    case "label":
      return <SheetCaption>{item.label}</SheetCaption>;
    case "group":
      return (
        <section aria-label={item.label}>
          <SheetCaption className="flex items-center gap-2 [&_svg]:size-3.5 [&_svg]:stroke-2">
            {item.icon}
            {item.label}
          </SheetCaption>
          <ActionSheetItems items={item.items} close={close} nested />
        </section>
      );
    case "check":
      return (
        <SheetCheckRow
          isChecked={item.checked}
          onChoose={item.onSelect}
          close={item.keepOpen ? undefined : close}
        >
          {item.label}
        </SheetCheckRow>
      );
    default:
      return (
        <SheetRow
          variant={item.destructive ? "destructive" : "default"}
          disabled={item.disabled}
          onSelect={item.onSelect}
          close={item.keepOpen ? undefined : close}
        >
          <MenuItemContent icon={item.icon} destructive={item.destructive} trailing={item.trailing}>
            {item.label}
          </MenuItemContent>
        </SheetRow>
      );
  }
}
