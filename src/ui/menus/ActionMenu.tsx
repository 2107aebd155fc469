/*
 * Draws one list of items as a menu that can open in two ways and take two forms. `mode` picks the
 * component: the dropdown one calls `useMenuRoot` itself, while the context one leaves that to
 * `ContextMenu` and reads the result from `ContextMenuSheetContext`. In both, `isSheet` then
 * decides between `ActionSheetItems` in a `Drawer` and `ActionMenuItems` in a popup. An item kind
 * therefore has to be drawn by both lists.
 */
import { type ComponentProps, isValidElement, type ReactNode, useContext } from "react";
import { cn } from "@/ui/cn";
import { Drawer, DrawerTrigger } from "../overlays/Drawer";
import { ActionMenuItems } from "./ActionMenuItems";
import { ActionSheetItems } from "./ActionSheetItems";
import type { ActionMenuItem } from "./action-menu-items";
import { ContextMenu, ContextMenuContent, ContextMenuTrigger } from "./ContextMenu";
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from "./DropdownMenu";
import { SheetMenu } from "./SheetMenu";
import { actionMenuWidth } from "./styles";
import { useStillTouch } from "./use-long-press";
import { ContextMenuSheetContext, type MenuRootProps, useMenuRoot } from "./use-menu-root";

type PopupProps = Pick<
  ComponentProps<typeof DropdownMenuContent>,
  "align" | "alignOffset" | "side" | "sideOffset" | "onCloseAutoFocus"
>;

type ActionMenuProps = MenuRootProps &
  PopupProps & {
    /** "context" opens by a right click or a long press, "dropdown" by a click on the trigger. */
    mode: "context" | "dropdown";
    items: readonly ActionMenuItem[];
    trigger: ReactNode;
    /** The heading of the sheet. */
    title?: string;
    contentClassName?: string;
  };

/** A menu written as a list of items: a popup, or a bottom sheet in a compact window. */
export const ActionMenu = ({ mode, ...props }: ActionMenuProps) =>
  mode === "context" ? <ContextActionMenu {...props} /> : <DropdownActionMenu {...props} />;

type MenuProps = Omit<ActionMenuProps, "mode">;

function DropdownActionMenu({
  items,
  trigger,
  title,
  open,
  onOpenChange,
  align = "end",
  side,
  sideOffset,
  alignOffset,
  onCloseAutoFocus,
  contentClassName,
}: MenuProps) {
  // Called above the branch, so one pair of state and setter controls whichever root is drawn, and
  // a change of form doesn't hand the menu to another owner.
  const { isSheet, isOpen, setOpen } = useMenuRoot({ open, onOpenChange });
  const root = { open: isOpen, onOpenChange: setOpen };
  // Sheet rows are plain buttons that know nothing of the drawer, so the list gets `close` to call
  // after a choice; items with `keepOpen` don't pass it on to their row.
  if (isSheet) {
    return (
      <Drawer {...root}>
        <DrawerTrigger asChild={isValidElement(trigger)}>{trigger}</DrawerTrigger>
        <SheetMenu title={title} label={firstLabel(items)}>
          <ActionSheetItems items={items} close={() => setOpen(false)} />
        </SheetMenu>
      </Drawer>
    );
  }
  const className = cn(actionMenuWidth, contentClassName);
  return (
    <DropdownMenu {...root}>
      <DropdownMenuTrigger asChild={isValidElement(trigger)}>{trigger}</DropdownMenuTrigger>
      <DropdownMenuContent
        {...{ align, alignOffset, side, sideOffset, onCloseAutoFocus, className }}
      >
        <ActionMenuItems items={items} />
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/**
 * The content is a component of its own because `ContextMenu` provides the context: read in this
 * function, it would be the value from outside the menu.
 */
function ContextActionMenu({ trigger, open, onOpenChange, ...props }: MenuProps) {
  return (
    <ContextMenu open={open} onOpenChange={onOpenChange}>
      <ContextMenuTrigger usePress={useStillTouch}>{trigger}</ContextMenuTrigger>
      <ContextActions {...props} />
    </ContextMenu>
  );
}

type ContextActionsProps = Pick<ActionMenuProps, "items" | "title" | "contentClassName">;

function ContextActions({ items, title, contentClassName }: ContextActionsProps) {
  // The drawer has no trigger here: the `ContextMenuTrigger` beside it calls `setOpen` of the same
  // context. `ContextMenu` keeps its Radix root closed while `isSheet` holds, so the two forms
  // never show together.
  const { isSheet, isOpen, setOpen } = useContext(ContextMenuSheetContext);
  if (isSheet) {
    return (
      <Drawer open={isOpen} onOpenChange={setOpen}>
        <SheetMenu title={title} label={firstLabel(items)}>
          <ActionSheetItems items={items} close={() => setOpen(false)} />
        </SheetMenu>
      </Drawer>
    );
  }
  return (
    <ContextMenuContent className={cn(actionMenuWidth, contentClassName)}>
      <ActionMenuItems items={items} />
    </ContextMenuContent>
  );
}

/**
 * Names a sheet without a title by the first non-empty label of the top level; the items inside a
 * group aren't searched. A separator followed by a check labelled "Mute" gives "Mute". With no
 * label at all the result is undefined, and `SheetMenu` falls back to its translated word.
 */
const firstLabel = (items: readonly ActionMenuItem[]) =>
  items.flatMap((item) => ("label" in item && item.label ? [item.label] : []))[0];
