import "./sheet-menu.css";
import { Check } from "lucide-react";
import { Slot } from "radix-ui";
import type { ComponentProps, HTMLAttributes, KeyboardEvent, MouseEvent, ReactNode } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { DrawerCloseButton, DrawerContent, DrawerTitle } from "../overlays/Drawer";
import { keepFromOpener } from "./keep-from-opener";
import { markMore } from "./mark-more";
import { menuCaption, menuLine, sheetRow } from "./styles";

type SheetMenuProps = {
  /** The heading; a text that only names the sheet is given as `label`. */
  title?: string;
  label?: string;
  /** "menu" for lists whose rows have the roles of menu items. */
  role?: "menu";
  className?: string;
  children: ReactNode;
};

/** Arrow keys move between the rows, as in a popup menu. */
function moveFocus(event: KeyboardEvent<HTMLElement>) {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>("[data-sheet-row]")];
  const index = rows.indexOf(document.activeElement as HTMLElement);
  if (!step || index < 0) return;
  event.preventDefault();
  rows.at((index + step) % rows.length)?.focus();
}

/** The bottom sheet of a menu: its rows scroll under the heading. */
export function SheetMenu({ title, label, role, className, children }: SheetMenuProps) {
  const translate = useTranslate();
  return (
    <DrawerContent
      onClick={keepFromOpener}
      className={cn(
        "max-h-[min(var(--app-h)*0.85,var(--app-h)-6rem)] gap-0 px-2 pb-[max(0.5rem,var(--safe-bottom))]",
        className,
      )}
    >
      <DrawerTitle className={title ? "shrink-0 truncate px-4 pr-12" : "sr-only"}>
        {title ?? label ?? translate("common.actions.menu")}
      </DrawerTitle>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys only move the focus */}
      <div
        ref={markMore}
        role={role}
        className={cn(
          "sheet-rows",
          // As wide as the sheet, and a little higher than its rows: their rings mustn't be cut.
          "-mx-2 isolate flex min-h-0 flex-col overflow-y-auto overscroll-contain px-2 pb-1",
          title ? "pt-2" : "pt-4",
        )}
        onKeyDown={moveFocus}
      >
        {children}
      </div>
      <DrawerCloseButton />
    </DrawerContent>
  );
}

type SheetRowProps = Omit<HTMLAttributes<HTMLElement>, "onSelect"> & {
  disabled?: boolean;
  variant?: "default" | "destructive";
  onSelect?: (event: Event) => void;
  /** Runs after the handlers of the row. */
  close?: () => void;
  /** Draws the single child, such as a link, as the row. */
  asChild?: boolean;
};

export function SheetRow({
  variant = "default",
  onClick,
  onSelect,
  close,
  asChild = false,
  disabled,
  className,
  ...props
}: SheetRowProps) {
  const Row = asChild ? Slot.Root : "button";
  const choose = (event: MouseEvent<HTMLElement>) => {
    if (disabled) {
      // A link can't be disabled: the keyboard still reaches it.
      event.preventDefault();
      return;
    }
    onClick?.(event);
    onSelect?.(event.nativeEvent);
    close?.();
  };
  return (
    <Row
      data-sheet-row=""
      data-variant={variant}
      className={cn(sheetRow, className)}
      onClick={choose}
      {...(asChild ? { "aria-disabled": disabled } : { type: "button", disabled })}
      {...props}
    />
  );
}

type SheetCheckRowProps = SheetRowProps & {
  role?: "menuitemcheckbox" | "menuitemradio";
  isChecked: boolean;
  onChoose: () => void;
};

/** A row that can be checked, with the mark at its end. */
export function SheetCheckRow({
  role,
  isChecked,
  onChoose,
  onClick,
  children,
  ...props
}: SheetCheckRowProps) {
  return (
    <SheetRow
      {...(role ? { role, "aria-checked": isChecked } : { "aria-pressed": isChecked })}
      onClick={(event) => {
        onClick?.(event);
        onChoose();
      }}
      {...props}
    >
      <span className="min-w-0 flex-1 truncate">{children}</span>
      <SheetCheckMark isChecked={isChecked} />
    </SheetRow>
  );
}

export function SheetCheckMark({ isChecked }: { isChecked: boolean }) {
  return (
    <Check aria-hidden="true" className={cn("text-primary-text!", !isChecked && "invisible")} />
  );
}

export function SheetCaption({ className, ...props }: ComponentProps<"div">) {
  return <div data-caption="" className={cn(menuCaption, "px-4", className)} {...props} />;
}

export const SheetLine = () => <hr className={cn(menuLine, "border-0")} />;
