/*
 * Gives callers one set of parts for a button's menu, drawn with Radix as a popup or with a drawer
 * as a sheet. `DropdownMenu` gets the form and the open state from `useMenuRoot` and shares
 * `isSheet` and `setOpen` through `DropdownSheetContext`. The trigger, the content and the radio
 * parts read the form there and switch together, since a Radix part needs the root of its own kind
 * around it. In a sheet, contexts also carry what Radix does for a popup: closing after a choice
 * and the value of a radio group.
 */
import { DropdownMenu as Primitive } from "radix-ui";
import { type ComponentProps, createContext, type ReactNode, useContext } from "react";
import { cn } from "@/ui/cn";
import { Drawer, DrawerTrigger } from "../overlays/Drawer";
import { OverlayLayer, useOverlayLevel } from "../overlays/overlay-level";
import { keepFromOpener } from "./keep-from-opener";
import { keepNewFocus } from "./keep-new-focus";
import { MenuCheckMark, MenuContext, type WithInset } from "./menu-rows";
import { SheetCheckRow, SheetMenu } from "./SheetMenu";
import { popupCheckRow, popupList, popupRow } from "./styles";
import { DropdownSheetContext, type MenuRootProps, useMenuRoot } from "./use-menu-root";

export {
  MenuCheckboxItem as DropdownMenuCheckboxItem,
  MenuCustomRow as DropdownMenuCustomRow,
  MenuItem as DropdownMenuItem,
  MenuLabel as DropdownMenuLabel,
  MenuSeparator as DropdownMenuSeparator,
  MenuSub as DropdownMenuSub,
  MenuSubContent as DropdownMenuSubContent,
  MenuSubTrigger as DropdownMenuSubTrigger,
} from "./menu-rows";

/** A menu opened by a button: a popup, or a bottom sheet in a compact window. */
export function DropdownMenu({ children, ...props }: MenuRootProps & { children: ReactNode }) {
  const { isSheet, isOpen, setOpen } = useMenuRoot(props);
  // Another component type makes React mount everything below anew when the form changes, so state
  // kept inside the trigger or the content is lost then. The open state survives because the hook
  // holds it above the root.
  const Root = isSheet ? Drawer : Primitive.Root;
  return (
    <DropdownSheetContext value={{ isSheet, setOpen }}>
      <Root open={isOpen} onOpenChange={setOpen}>
        {children}
      </Root>
    </DropdownSheetContext>
  );
}

export function DropdownMenuTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  const Trigger = useContext(DropdownSheetContext).isSheet ? DrawerTrigger : Primitive.Trigger;
  return <Trigger data-slot="dropdown-menu-trigger" {...props} />;
}

export function DropdownMenuContent({
  align = "start",
  sideOffset = 4,
  onCloseAutoFocus = keepNewFocus,
  className,
  style,
  children,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  const { isSheet, setOpen } = useContext(DropdownSheetContext);
  // Needed by the popup alone, but a hook must run on every render, so it stands before the
  // branch.
  const level = useOverlayLevel("popup");
  // The sheet takes just the children: alignment, class, style and the other popup props have no
  // effect on it. Its rows get `close` through `MenuContext`, which the popup leaves out.
  if (isSheet) {
    return (
      <MenuContext value={{ kind: "dropdown-menu", close: () => setOpen(false) }}>
        <SheetMenu role="menu">{children}</SheetMenu>
      </MenuContext>
    );
  }
  // The remaining props are spread last, so a caller's `onClick` replaces `keepFromOpener`.
  // `style` is merged instead, with the overlay level winning over a `zIndex` in it.
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="dropdown-menu-content"
        onClick={keepFromOpener}
        onCloseAutoFocus={onCloseAutoFocus}
        align={align}
        sideOffset={sideOffset}
        collisionPadding={8}
        className={cn(popupList, "min-w-32", className)}
        style={{ ...style, zIndex: level }}
        {...props}
      >
        <OverlayLayer level={level}>
          <MenuContext value={{ kind: "dropdown-menu" }}>{children}</MenuContext>
        </OverlayLayer>
      </Primitive.Content>
    </Primitive.Portal>
  );
}

type RadioState = { value?: string; onValueChange?: (value: string) => void };

/**
 * With the empty default, a sheet item outside a group that has a value is unchecked, and choosing
 * it reports nothing.
 */
const SheetRadioContext = createContext<RadioState>({});

export function DropdownMenuRadioGroup({
  value,
  onValueChange,
  ...props
}: ComponentProps<typeof Primitive.RadioGroup>) {
  const { isSheet } = useContext(DropdownSheetContext);
  const shared = { "data-slot": "dropdown-menu-radio-group", ...props };
  if (!isSheet) {
    return <Primitive.RadioGroup value={value} onValueChange={onValueChange} {...shared} />;
  }
  return (
    <SheetRadioContext value={{ value, onValueChange }}>
      {/* biome-ignore lint/a11y/useSemanticElements: a group of menu items, not of fields */}
      <div role="group" {...shared} />
    </SheetRadioContext>
  );
}

export function DropdownMenuRadioItem({
  value,
  inset,
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.RadioItem> & WithInset) {
  const { isSheet, setOpen } = useContext(DropdownSheetContext);
  const group = useContext(SheetRadioContext);
  const shared = { "data-slot": "dropdown-menu-radio-item", ...props };
  // With "list" as the group's value, the item "grid" is unchecked; a tap calls
  // `onValueChange("grid")` and then closes the sheet. `shared` is spread first so that a caller's
  // props can't replace the role or the checked state.
  if (isSheet) {
    return (
      <SheetCheckRow
        className={className}
        {...shared}
        role="menuitemradio"
        isChecked={group.value === value}
        onChoose={() => group.onValueChange?.(value)}
        close={() => setOpen(false)}
      >
        {children}
      </SheetCheckRow>
    );
  }
  // `inset` becomes undefined rather than false because React would write `data-inset="false"`,
  // which a selector for the bare attribute still matches.
  return (
    <Primitive.RadioItem
      value={value}
      data-inset={inset || undefined}
      className={cn(popupRow, popupCheckRow, className)}
      {...shared}
    >
      {children}
      <MenuCheckMark />
    </Primitive.RadioItem>
  );
}
