/*
 * Builds a question dialog from parts that share the panel's state through CSS and `data-slot`
 * marks. The content picks sheet or dialog by the window and names its panel `group/alert`, from
 * which header and footer take their layout. On opening, the focus goes to the cancel button,
 * found by its mark. Both buttons close through Radix, so the root's open state needs no handler
 * of their own.
 */
import { Dialog as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";
import { Button, type ButtonProps } from "@/ui/controls/Button";
import { DrawerCloseButton } from "./Drawer";
import { OverlayBackdrop, OverlayPanel, type OverlayPanelProps, OverlayRoot } from "./OverlayPanel";
import { QuestionFooter } from "./QuestionFooter";
import { useWindowSizeClass } from "./window-size-class";

/**
 * A question whose parts the caller writes. Most questions need only `useConfirm`. A press beside
 * it answers no, as with every other dialog.
 */
export const AlertDialog = OverlayRoot;
export const AlertDialogPortal = Primitive.Portal;
export const AlertDialogOverlay = OverlayBackdrop;

/**
 * `form` is left out because the window's size decides it, not the caller.
 */
type AlertDialogContentProps = Omit<OverlayPanelProps, "form"> & { size?: "default" | "sm" };

export function AlertDialogContent({
  size = "default",
  className,
  children,
  ...props
}: AlertDialogContentProps) {
  // Read at each render, unlike in `useMenuRoot`, which keeps its form while open.
  const isSheet = useWindowSizeClass() === "compact";
  return (
    <OverlayPanel
      form={isSheet ? "sheet" : "dialog"}
      role="alertdialog"
      data-size={size}
      onOpenAutoFocus={focusCancel}
      className={cn("group/alert", size === "sm" && "sm:max-w-80", className)}
      {...props}
    >
      {children}
      {isSheet && <DrawerCloseButton />}
    </OverlayPanel>
  );
}

/** Whoever presses Enter too early has done nothing. */
function focusCancel(event: Event) {
  const panel = event.currentTarget as HTMLElement;
  // Must match the `data-slot` that `AlertDialogCancel` sets. A caller who overrides that mark
  // also loses this focus.
  const cancel = panel.querySelector<HTMLElement>("[data-slot=alert-dialog-cancel]");
  // Without a cancel button the event goes on, and Radix places the focus as usual.
  if (!cancel) return;
  // Keeps Radix from moving the focus to its own choice.
  event.preventDefault();
  cancel.focus({ preventScroll: true });
}

export function AlertDialogHeader({ className, ...props }: ComponentProps<"div">) {
  // A long header scrolls by itself, so the footer stays in view. Text is centred only in a small
  // dialog that is no sheet.
  return (
    <div
      data-slot="alert-dialog-header"
      className={cn(
        "flex min-h-0 flex-col gap-1 overflow-y-auto group-data-sheet/alert:pr-10",
        "group-data-[size=sm]/alert:group-not-data-sheet/alert:text-center",
        className,
      )}
      {...props}
    />
  );
}

export function AlertDialogFooter({ className, ...props }: ComponentProps<"div">) {
  // A small question shows its buttons in two equal columns from the `sm` breakpoint up.
  return (
    <QuestionFooter
      data-slot="alert-dialog-footer"
      className={cn(
        "group-data-[size=sm]/alert:sm:grid group-data-[size=sm]/alert:sm:grid-cols-2",
        className,
      )}
      {...props}
    />
  );
}

export function AlertDialogTitle({ className, ...props }: ComponentProps<typeof Primitive.Title>) {
  return (
    <Primitive.Title
      data-slot="alert-dialog-title"
      className={cn("text-balance font-bold font-title text-base", className)}
      {...props}
    />
  );
}

export function AlertDialogDescription({
  className,
  ...props
}: ComponentProps<typeof Primitive.Description>) {
  return (
    <Primitive.Description
      data-slot="alert-dialog-description"
      className={cn("text-pretty text-muted-foreground text-sm [&_a]:underline", className)}
      {...props}
    />
  );
}

/** The confirming button: closes the dialog after its click handler. */
export function AlertDialogAction(props: ButtonProps) {
  // The button's own handler runs first; if it calls `preventDefault`, Radix doesn't close. A
  // promise that it returns is not awaited.
  return (
    <Primitive.Close asChild>
      <Button data-slot="alert-dialog-action" {...props} />
    </Primitive.Close>
  );
}

export function AlertDialogCancel({ variant = "outline", ...props }: ButtonProps) {
  return (
    <Primitive.Close asChild>
      <Button data-slot="alert-dialog-cancel" variant={variant} {...props} />
    </Primitive.Close>
  );
}
