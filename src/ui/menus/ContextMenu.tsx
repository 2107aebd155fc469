import { ContextMenu as Primitive } from "radix-ui";
import { type ComponentProps, createContext, type ReactNode, useContext, useState } from "react";
import { createPortal } from "react-dom";
import { cn } from "@/ui/cn";
import { Drawer } from "../overlays/Drawer";
import { OverlayLayer, useOverlayLevel } from "../overlays/overlay-level";
import { keepFromOpener } from "./keep-from-opener";
import { keepNewFocus } from "./keep-new-focus";
import { MenuContext } from "./menu-rows";
import { SheetLine, SheetMenu } from "./SheetMenu";
import { popupSurface } from "./styles";
import { useLongPress, type useStillTouch } from "./use-long-press";
import { ContextMenuSheetContext, type MenuRootProps, useMenuRoot } from "./use-menu-root";

export {
  MenuCheckboxItem as ContextMenuCheckboxItem,
  MenuItem as ContextMenuItem,
  MenuLabel as ContextMenuLabel,
  MenuSeparator as ContextMenuSeparator,
  MenuSub as ContextMenuSub,
  MenuSubContent as ContextMenuSubContent,
  MenuSubTrigger as ContextMenuSubTrigger,
} from "./menu-rows";

/** A menu opened by a right click or a long press: a popup, or a sheet in a compact window. */
export function ContextMenu({ children, ...props }: MenuRootProps & { children: ReactNode }) {
  const { isSheet, isOpen, setOpen } = useMenuRoot(props);
  return (
    <ContextMenuSheetContext value={{ isSheet, isOpen, setOpen }}>
      {/* Around the trigger both forms are the same: turning the phone must not make it anew. */}
      <Primitive.Root open={isOpen && !isSheet} onOpenChange={setOpen}>
        {children}
      </Primitive.Root>
    </ContextMenuSheetContext>
  );
}

type TriggerProps = ComponentProps<typeof Primitive.Trigger> & {
  /** How a finger opens the sheet. */
  usePress?: typeof useLongPress | typeof useStillTouch;
};

/** Makes its single child element open the menu. */
export function ContextMenuTrigger({
  className,
  usePress = useLongPress,
  children,
  ...props
}: TriggerProps) {
  const { isSheet, setOpen } = useContext(ContextMenuSheetContext);
  const longPress = usePress(() => setOpen(true));
  return (
    <Primitive.Trigger
      asChild
      data-slot="context-menu-trigger"
      className={cn("select-none [-webkit-touch-callout:none]", className)}
      {...props}
      // Only the popup is off then, not what it belongs to.
      {...(isSheet && { disabled: true, "data-disabled": undefined, ...longPress })}
    >
      {children}
    </Primitive.Trigger>
  );
}

type Slot = HTMLElement | null;

/** The places beside the list of an open popup that take a `ContextMenuPanel`. */
const PanelSlotContext = createContext<{ top: Slot; bottom: Slot }>({ top: null, bottom: null });

export function ContextMenuContent({
  className,
  style,
  children,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  const { isSheet, isOpen, setOpen } = useContext(ContextMenuSheetContext);
  const level = useOverlayLevel("popup");
  const [top, setTop] = useState<Slot>(null);
  const [bottom, setBottom] = useState<Slot>(null);
  if (isSheet) {
    return (
      <Drawer open={isOpen} onOpenChange={setOpen}>
        <MenuContext value={{ kind: "context-menu", close: () => setOpen(false) }}>
          <SheetMenu>{children}</SheetMenu>
        </MenuContext>
      </Drawer>
    );
  }
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="context-menu-content"
        onClick={keepFromOpener}
        onCloseAutoFocus={keepNewFocus}
        collisionPadding={8}
        // It doesn't slide in: a row would pass under the pointer, and the release would choose it.
        className={cn(
          "popup-motion relative flex max-h-(--radix-popper-available-height) min-w-36 flex-col gap-2 outline-hidden",
          className,
        )}
        style={{ ...style, zIndex: level }}
        {...props}
      >
        <OverlayLayer level={level}>
          {/* Takes no room: the first row stays at the pointer. */}
          <div ref={setTop} className="absolute inset-x-0 bottom-full mb-2 flex justify-center" />
          <div className={cn("min-h-0 overflow-y-auto p-1.5", popupSurface)}>
            <PanelSlotContext value={{ top, bottom }}>
              <MenuContext value={{ kind: "context-menu" }}>{children}</MenuContext>
            </PanelSlotContext>
          </div>
          <div ref={setBottom} className="contents" />
        </OverlayLayer>
      </Primitive.Content>
    </Primitive.Portal>
  );
}

type PanelProps = {
  /** Above the list a menu needs `collisionPadding` for it. */
  side?: "top" | "bottom";
  className?: string;
  children: ReactNode;
};

/** More of an open context menu: a panel of its own beside a popup, more rows of a sheet. */
export function ContextMenuPanel({ side = "bottom", className, children }: PanelProps) {
  const { isSheet } = useContext(ContextMenuSheetContext);
  const slot = useContext(PanelSlotContext)[side];
  if (isSheet) {
    return (
      <>
        {side === "bottom" && <SheetLine />}
        {children}
      </>
    );
  }
  if (!slot) return null;
  return createPortal(
    <div data-slot="context-menu-panel" className={cn("shrink-0 p-1.5", popupSurface, className)}>
      {children}
    </div>,
    slot,
  );
}
