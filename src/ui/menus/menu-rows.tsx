import { Check, ChevronRight } from "lucide-react";
import { ContextMenu, DropdownMenu } from "radix-ui";
import {
  type ComponentProps,
  createContext,
  type KeyboardEvent,
  type ReactNode,
  useContext,
} from "react";
import { cn } from "@/ui/cn";
import { useOverlayLevel } from "../overlays/overlay-level";
import { SheetCaption, SheetCheckRow, SheetLine, SheetRow } from "./SheetMenu";
import {
  menuCaption,
  menuLine,
  popupCheckMark,
  popupCheckRow,
  popupList,
  popupRow,
} from "./styles";

// The rows of a menu look and work alike, whatever opens it. `ContextMenu` and `DropdownMenu` give
// them their names.

const primitives = { "context-menu": ContextMenu, "dropdown-menu": DropdownMenu };

type Menu = {
  kind: keyof typeof primitives;
  /** Present in a sheet. */
  close?: () => void;
};

/** The menu that a row stands in; its content says which. */
export const MenuContext = createContext<Menu>({ kind: "dropdown-menu" });

export function useMenu() {
  const menu = useContext(MenuContext);
  return {
    ...menu,
    Primitive: primitives[menu.kind],
    /** The sheet of a context menu is no menu to assistive technology: it may hold anything. */
    sheetRole: <Role extends string>(role: Role) =>
      menu.kind === "dropdown-menu" ? role : undefined,
  };
}

export type WithInset = {
  /** A larger indent, in line with the labels of rows that have an icon. */
  inset?: boolean;
};

type ItemProps = ComponentProps<typeof DropdownMenu.Item> &
  WithInset & { variant?: "default" | "destructive" };

export function MenuItem({ variant = "default", inset, className, ...props }: ItemProps) {
  const { kind, close, Primitive, sheetRole } = useMenu();
  const shared = { "data-slot": `${kind}-item`, "data-variant": variant, ...props };
  if (close) {
    return (
      <SheetRow role={sheetRole("menuitem")} className={className} close={close} {...shared} />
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

export function MenuCheckboxItem({
  checked,
  onCheckedChange,
  inset,
  className,
  children,
  ...props
}: ComponentProps<typeof DropdownMenu.CheckboxItem> & WithInset) {
  const { kind, close, Primitive, sheetRole } = useMenu();
  const shared = { "data-slot": `${kind}-checkbox-item`, ...props };
  if (close) {
    const isChecked = checked === true;
    return (
      <SheetCheckRow
        className={className}
        {...shared}
        role={sheetRole("menuitemcheckbox")}
        isChecked={isChecked}
        onChoose={() => onCheckedChange?.(!isChecked)}
      >
        {children}
      </SheetCheckRow>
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
      <MenuCheckMark />
    </Primitive.CheckboxItem>
  );
}

/** Shows at the end of a popup's row while it is checked. */
export function MenuCheckMark() {
  const { Primitive } = useMenu();
  return (
    <Primitive.ItemIndicator className={popupCheckMark}>
      <Check />
    </Primitive.ItemIndicator>
  );
}

export function MenuLabel({
  inset,
  className,
  ...props
}: ComponentProps<typeof DropdownMenu.Label> & WithInset) {
  const { kind, close, Primitive } = useMenu();
  const shared = { "data-slot": `${kind}-label`, ...props };
  if (close) return <SheetCaption className={className} {...shared} />;
  return (
    <Primitive.Label
      data-inset={inset || undefined}
      className={cn(menuCaption, className)}
      {...shared}
    />
  );
}

export function MenuSeparator({
  className,
  ...props
}: ComponentProps<typeof DropdownMenu.Separator>) {
  const { kind, close, Primitive } = useMenu();
  if (close) return <SheetLine />;
  return (
    <Primitive.Separator
      data-slot={`${kind}-separator`}
      className={cn(menuLine, className)}
      {...props}
    />
  );
}

/** A submenu; popups only: the sheet of an `ActionMenu` shows such items in place. */
export function MenuSub(props: ComponentProps<typeof DropdownMenu.Sub>) {
  const { Primitive } = useMenu();
  return <Primitive.Sub {...props} />;
}

export function MenuSubTrigger({
  inset,
  className,
  children,
  ...props
}: ComponentProps<typeof DropdownMenu.SubTrigger> & WithInset) {
  const { kind, Primitive } = useMenu();
  return (
    <Primitive.SubTrigger
      data-slot={`${kind}-sub-trigger`}
      data-inset={inset || undefined}
      className={cn(popupRow, className)}
      {...props}
    >
      {children}
      <ChevronRight className="ml-auto text-muted-foreground" />
    </Primitive.SubTrigger>
  );
}

export function MenuSubContent({
  className,
  style,
  ...props
}: ComponentProps<typeof DropdownMenu.SubContent>) {
  const { kind, Primitive } = useMenu();
  const level = useOverlayLevel("popup");
  return (
    <Primitive.Portal>
      <Primitive.SubContent
        data-slot={`${kind}-sub-content`}
        collisionPadding={8}
        className={cn(popupList, "min-w-36", className)}
        style={{ ...style, zIndex: level }}
        {...props}
      />
    </Primitive.Portal>
  );
}

const control = "input, button, [role='slider']";

/** Free content: the arrow keys of the menu lead to its first control and on to the next row. */
export function MenuCustomRow({ children }: { children: ReactNode }) {
  const { close, Primitive } = useMenu();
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
  if (close) return <div>{children}</div>;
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
