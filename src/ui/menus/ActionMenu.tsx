import { type ComponentProps, isValidElement, type MouseEvent, type ReactNode } from "react";
import { cn } from "@/ui/cn";
import { Drawer, DrawerTrigger } from "../overlays/Drawer";
import { ActionMenuItems } from "./ActionMenuItems";
import { ActionSheetItems } from "./ActionSheetItems";
import type { ActionMenuItem } from "./action-menu-items";
import { ContextMenu, ContextMenuContent, ContextMenuTrigger } from "./ContextMenu";
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from "./DropdownMenu";
import { useHold } from "./hold";
import { SheetMenu } from "./SheetMenu";
import { actionMenuWidth } from "./styles";
import { type MenuRootProps, useMenuRoot } from "./use-menu-root";

type PopupProps = Pick<
  ComponentProps<typeof DropdownMenuContent>,
  "align" | "alignOffset" | "side" | "sideOffset"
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

const holdMs = 450;

/** A menu written as a list of items: a popup, or a bottom sheet in a compact window. */
export function ActionMenu({
  mode,
  items,
  trigger,
  title,
  open,
  onOpenChange,
  align = "end",
  side,
  sideOffset,
  alignOffset,
  contentClassName,
}: ActionMenuProps) {
  const { isSheet, isOpen, setOpen } = useMenuRoot({ open, onOpenChange });
  const root = { open: isOpen, onOpenChange: setOpen };
  if (isSheet) {
    return (
      <Drawer {...root}>
        {mode === "context" ? (
          <HoldTrigger onOpen={() => setOpen(true)}>{trigger}</HoldTrigger>
        ) : (
          <DrawerTrigger asChild={isValidElement(trigger)}>{trigger}</DrawerTrigger>
        )}
        <SheetMenu title={title} label={firstLabel(items)}>
          <ActionSheetItems items={items} close={() => setOpen(false)} />
        </SheetMenu>
      </Drawer>
    );
  }
  const className = cn(actionMenuWidth, contentClassName);
  if (mode === "context") {
    return (
      <ContextMenu {...root}>
        <ContextMenuTrigger>{trigger}</ContextMenuTrigger>
        <ContextMenuContent className={className}>
          <ActionMenuItems items={items} />
        </ContextMenuContent>
      </ContextMenu>
    );
  }
  return (
    <DropdownMenu {...root}>
      <DropdownMenuTrigger asChild={isValidElement(trigger)}>{trigger}</DropdownMenuTrigger>
      <DropdownMenuContent {...{ align, alignOffset, side, sideOffset, className }}>
        <ActionMenuItems items={items} />
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

const firstLabel = (items: readonly ActionMenuItem[]) =>
  items.flatMap((item) => ("label" in item && item.label ? [item.label] : []))[0];

/** Opens the sheet when a finger rests on the trigger. */
function HoldTrigger({ onOpen, children }: { onOpen: () => void; children: ReactNode }) {
  const hold = useHold(holdMs, onOpen);
  const openAtOnce = (event: MouseEvent) => {
    event.preventDefault();
    hold.cancel();
    onOpen();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the trigger inside keeps its own role
    <div
      data-slot="action-menu-trigger"
      className="contents select-none [-webkit-touch-callout:none]"
      onContextMenu={openAtOnce}
      onTouchStart={({ currentTarget, target }) => {
        // Touches of a dialog that the trigger has opened arrive here too.
        if (currentTarget.contains(target as Node)) hold.start();
      }}
      onTouchMove={hold.cancel}
      onTouchEnd={hold.cancel}
      onTouchCancel={hold.cancel}
    >
      {children}
    </div>
  );
}
