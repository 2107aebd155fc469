import { Check, ChevronRight } from "lucide-react";
import { ContextMenu as Primitive } from "radix-ui";
import { type ComponentProps, createContext, type ReactNode, useContext, useState } from "react";
import { createPortal } from "react-dom";
import { cn } from "@/ui/cn";
import { Drawer } from "../overlays/Drawer";
import { OverlayLayer, useOverlayLevel } from "../overlays/overlay-level";
import { keepFromOpener } from "./keep-from-opener";
import { LongPressTrigger } from "./LongPressTrigger";
import { SheetLine, SheetMenu, SheetRow } from "./SheetMenu";
import {
  menuCaption,
  menuLine,
  popupCheckMark,
  popupCheckRow,
  popupRow,
  popupSurface,
} from "./styles";
import { ContextMenuSheetContext, type MenuRootProps, useMenuRoot } from "./use-menu-root";

/** Popups keep this distance from the edges of the window. */
const collisionPadding = 8;

/** A menu opened by a right click or a long press: a popup, or a sheet in a compact window. */
export function ContextMenu({ children, ...props }: MenuRootProps & { children: ReactNode }) {
  const { isSheet, isOpen, setOpen } = useMenuRoot(props);
  const Root = isSheet ? Drawer : Primitive.Root;
  return (
    <ContextMenuSheetContext value={{ isSheet, setOpen }}>
      <Root open={isOpen} onOpenChange={setOpen}>
        {children}
      </Root>
    </ContextMenuSheetContext>
  );
}

/** Makes its single child element open the menu. */
export function ContextMenuTrigger({
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.Trigger>) {
  const { isSheet } = useContext(ContextMenuSheetContext);
  if (isSheet) return <LongPressTrigger className={className}>{children}</LongPressTrigger>;
  return (
    <Primitive.Trigger
      asChild
      data-slot="context-menu-trigger"
      className={cn("select-none", className)}
      {...props}
    >
      {children}
    </Primitive.Trigger>
  );
}

/** The place below an open popup that takes a `ContextMenuPanel`. */
const PanelSlotContext = createContext<HTMLElement | null>(null);

export function ContextMenuContent({
  className,
  style,
  children,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  const { isSheet } = useContext(ContextMenuSheetContext);
  const level = useOverlayLevel("popup");
  const [panelSlot, setPanelSlot] = useState<HTMLElement | null>(null);
  if (isSheet) return <SheetMenu>{children}</SheetMenu>;
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="context-menu-content"
        onClick={keepFromOpener}
        collisionPadding={collisionPadding}
        // It doesn't slide in: a row would pass under the pointer, and the release would choose it.
        className={cn(
          "popup-motion flex max-h-(--radix-context-menu-content-available-height) min-w-36 flex-col gap-2 outline-hidden",
          className,
        )}
        style={{ ...style, zIndex: level }}
        {...props}
      >
        <OverlayLayer level={level}>
          <div className={cn("min-h-0 overflow-y-auto p-1.5", popupSurface)}>
            <PanelSlotContext value={panelSlot}>{children}</PanelSlotContext>
          </div>
          <div ref={setPanelSlot} className="contents" />
        </OverlayLayer>
      </Primitive.Content>
    </Primitive.Portal>
  );
}

/** More of an open context menu: a panel of its own below a popup, more rows of a sheet. */
export function ContextMenuPanel({ children }: { children: ReactNode }) {
  const { isSheet } = useContext(ContextMenuSheetContext);
  const slot = useContext(PanelSlotContext);
  if (isSheet) {
    return (
      <>
        <SheetLine />
        {children}
      </>
    );
  }
  if (!slot) return null;
  return createPortal(
    <div data-slot="context-menu-panel" className={cn("shrink-0 p-1.5", popupSurface)}>
      {children}
    </div>,
    slot,
  );
}

type WithInset = {
  /** A larger indent, in line with the labels of rows that have an icon. */
  inset?: boolean;
};

type ItemProps = ComponentProps<typeof Primitive.Item> &
  WithInset & { variant?: "default" | "destructive" };

export function ContextMenuItem({ variant = "default", inset, className, ...props }: ItemProps) {
  const { isSheet, setOpen } = useContext(ContextMenuSheetContext);
  const shared = { "data-slot": "context-menu-item", "data-variant": variant, ...props };
  if (isSheet) return <SheetRow className={className} close={() => setOpen(false)} {...shared} />;
  return (
    <Primitive.Item
      data-inset={inset || undefined}
      className={cn(popupRow, className)}
      {...shared}
    />
  );
}

export function ContextMenuSeparator({
  className,
  ...props
}: ComponentProps<typeof Primitive.Separator>) {
  const { isSheet } = useContext(ContextMenuSheetContext);
  if (isSheet) return <SheetLine />;
  return (
    <Primitive.Separator
      data-slot="context-menu-separator"
      className={cn(menuLine, className)}
      {...props}
    />
  );
}

// What follows has no sheet form: `ActionMenu` draws such items in place.

export function ContextMenuCheckboxItem({
  inset,
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.CheckboxItem> & WithInset) {
  return (
    <Primitive.CheckboxItem
      data-slot="context-menu-checkbox-item"
      data-inset={inset || undefined}
      className={cn(popupRow, popupCheckRow, className)}
      {...props}
    >
      {children}
      <Primitive.ItemIndicator className={popupCheckMark}>
        <Check />
      </Primitive.ItemIndicator>
    </Primitive.CheckboxItem>
  );
}

export function ContextMenuLabel({
  inset,
  className,
  ...props
}: ComponentProps<typeof Primitive.Label> & WithInset) {
  return (
    <Primitive.Label
      data-slot="context-menu-label"
      data-inset={inset || undefined}
      className={cn(menuCaption, className)}
      {...props}
    />
  );
}

export const ContextMenuSub = Primitive.Sub;

export function ContextMenuSubTrigger({
  inset,
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.SubTrigger> & WithInset) {
  return (
    <Primitive.SubTrigger
      data-slot="context-menu-sub-trigger"
      data-inset={inset || undefined}
      className={cn(popupRow, className)}
      {...props}
    >
      {children}
      <ChevronRight className="ml-auto text-muted-foreground" />
    </Primitive.SubTrigger>
  );
}

export function ContextMenuSubContent({
  className,
  style,
  ...props
}: ComponentProps<typeof Primitive.SubContent>) {
  const level = useOverlayLevel("popup");
  return (
    <Primitive.Portal>
      <Primitive.SubContent
        data-slot="context-menu-sub-content"
        collisionPadding={collisionPadding}
        className={cn(
          "popup-motion popup-slide max-h-(--radix-context-menu-content-available-height) min-w-36 overflow-y-auto p-1.5",
          popupSurface,
          className,
        )}
        style={{ ...style, zIndex: level }}
        {...props}
      />
    </Primitive.Portal>
  );
}
