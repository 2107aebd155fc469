import { Check, ChevronRight } from "lucide-react";
import { DropdownMenu as Primitive } from "radix-ui";
import { type ComponentProps, createContext, type ReactNode, useContext } from "react";
import { cn } from "@/ui/cn";
import { Drawer, DrawerTrigger } from "../overlays/Drawer";
import { OverlayLayer, useOverlayLevel } from "../overlays/overlay-level";
import { keepFromOpener } from "./keep-from-opener";
import { SheetCaption, SheetCheckMark, SheetLine, SheetMenu, SheetRow } from "./SheetMenu";
import {
  menuCaption,
  menuLine,
  popupCheckMark,
  popupCheckRow,
  popupRow,
  popupSurface,
} from "./styles";
import { DropdownSheetContext, type MenuRootProps, useMenuRoot } from "./use-menu-root";

/** A menu opened by a button: a popup, or a bottom sheet in a compact window. */
export function DropdownMenu({ children, ...props }: MenuRootProps & { children: ReactNode }) {
  const { isSheet, isOpen, setOpen } = useMenuRoot(props);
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
  className,
  style,
  children,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  const { isSheet } = useContext(DropdownSheetContext);
  const level = useOverlayLevel("popup");
  if (isSheet) return <SheetMenu role="menu">{children}</SheetMenu>;
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="dropdown-menu-content"
        onClick={keepFromOpener}
        align={align}
        sideOffset={sideOffset}
        collisionPadding={8}
        className={cn(
          "popup-motion popup-slide max-h-(--radix-dropdown-menu-content-available-height) min-w-32 overflow-y-auto p-1.5",
          popupSurface,
          className,
        )}
        style={{ ...style, zIndex: level }}
        {...props}
      >
        <OverlayLayer level={level}>{children}</OverlayLayer>
      </Primitive.Content>
    </Primitive.Portal>
  );
}

type WithInset = {
  /** A larger indent, in line with the labels of rows that have an icon. */
  inset?: boolean;
};

type ItemProps = ComponentProps<typeof Primitive.Item> &
  WithInset & { variant?: "default" | "destructive" };

export function DropdownMenuItem({ variant = "default", inset, className, ...props }: ItemProps) {
  const { isSheet, setOpen } = useContext(DropdownSheetContext);
  const shared = { "data-slot": "dropdown-menu-item", "data-variant": variant, ...props };
  if (isSheet) {
    return (
      <SheetRow role="menuitem" className={className} close={() => setOpen(false)} {...shared} />
    );
  }
  return (
    <Primitive.Item
      data-inset={inset || undefined}
      className={cn(popupRow, className)}
      {...shared}
    />
  );
}

export function DropdownMenuCheckboxItem({
  checked,
  onCheckedChange,
  inset,
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.CheckboxItem> & WithInset) {
  const { isSheet } = useContext(DropdownSheetContext);
  const shared = { "data-slot": "dropdown-menu-checkbox-item", ...props };
  if (isSheet) {
    const isChecked = checked === true;
    return (
      <SheetRow
        role="menuitemcheckbox"
        aria-checked={isChecked}
        className={className}
        onClick={() => onCheckedChange?.(!isChecked)}
        {...shared}
      >
        <span className="min-w-0 flex-1 truncate">{children}</span>
        <SheetCheckMark isChecked={isChecked} />
      </SheetRow>
    );
  }
  return (
    <Primitive.CheckboxItem
      data-inset={inset || undefined}
      checked={checked}
      onCheckedChange={onCheckedChange}
      className={cn(popupRow, popupCheckRow, className)}
      {...shared}
    >
      {children}
      <Primitive.ItemIndicator className={popupCheckMark}>
        <Check />
      </Primitive.ItemIndicator>
    </Primitive.CheckboxItem>
  );
}

type RadioState = { value?: string; onValueChange?: (value: string) => void };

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
  if (isSheet) {
    const isChecked = group.value === value;
    return (
      <SheetRow
        role="menuitemradio"
        aria-checked={isChecked}
        className={className}
        onClick={() => group.onValueChange?.(value)}
        close={() => setOpen(false)}
        {...shared}
      >
        <span className="min-w-0 flex-1 truncate">{children}</span>
        <SheetCheckMark isChecked={isChecked} />
      </SheetRow>
    );
  }
  return (
    <Primitive.RadioItem
      value={value}
      data-inset={inset || undefined}
      className={cn(popupRow, popupCheckRow, className)}
      {...shared}
    >
      {children}
      <Primitive.ItemIndicator className={popupCheckMark}>
        <Check />
      </Primitive.ItemIndicator>
    </Primitive.RadioItem>
  );
}

export function DropdownMenuLabel({
  inset,
  className,
  ...props
}: ComponentProps<typeof Primitive.Label> & WithInset) {
  const { isSheet } = useContext(DropdownSheetContext);
  const shared = { "data-slot": "dropdown-menu-label", ...props };
  if (isSheet) return <SheetCaption className={className} {...shared} />;
  return (
    <Primitive.Label
      data-inset={inset || undefined}
      className={cn(menuCaption, className)}
      {...shared}
    />
  );
}

export function DropdownMenuSeparator({
  className,
  ...props
}: ComponentProps<typeof Primitive.Separator>) {
  const { isSheet } = useContext(DropdownSheetContext);
  if (isSheet) return <SheetLine />;
  return (
    <Primitive.Separator
      data-slot="dropdown-menu-separator"
      className={cn(menuLine, className)}
      {...props}
    />
  );
}

/** A submenu; popups only: a sheet shows such items in place. */
export const DropdownMenuSub = Primitive.Sub;

export function DropdownMenuSubTrigger({
  inset,
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.SubTrigger> & WithInset) {
  return (
    <Primitive.SubTrigger
      data-slot="dropdown-menu-sub-trigger"
      data-inset={inset || undefined}
      className={cn(popupRow, className)}
      {...props}
    >
      {children}
      <ChevronRight className="ml-auto text-muted-foreground" />
    </Primitive.SubTrigger>
  );
}

export function DropdownMenuSubContent({
  className,
  style,
  ...props
}: ComponentProps<typeof Primitive.SubContent>) {
  const level = useOverlayLevel("popup");
  return (
    <Primitive.Portal>
      <Primitive.SubContent
        data-slot="dropdown-menu-sub-content"
        className={cn(
          "popup-motion popup-slide max-h-(--radix-dropdown-menu-content-available-height) min-w-32 overflow-y-auto p-1.5",
          popupSurface,
          className,
        )}
        style={{ ...style, zIndex: level }}
        {...props}
      />
    </Primitive.Portal>
  );
}
