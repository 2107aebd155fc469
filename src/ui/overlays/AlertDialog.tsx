import "./motion.css";
import { AlertDialog as Primitive } from "radix-ui";
import { type ComponentProps, createContext, type ReactNode, useContext } from "react";
import { cn } from "@/ui/cn";
import { Button, type ButtonProps } from "@/ui/controls/Button";
import { CloseButton } from "./CloseButton";
import { returnFocus } from "./focus-trail";
import { OverlayLayer, useOverlayLevel } from "./overlay-level";
import { useWindowSizeClass } from "./window-size-class";

const CloseContext = createContext(() => {});

type AlertDialogProps = {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  children: ReactNode;
};

/** A question that must be answered; in a compact window it stands at the bottom. */
export function AlertDialog({ onOpenChange, children, ...props }: AlertDialogProps) {
  return (
    <Primitive.Root onOpenChange={onOpenChange} {...props}>
      <CloseContext value={() => onOpenChange(false)}>{children}</CloseContext>
    </Primitive.Root>
  );
}

export const AlertDialogPortal = Primitive.Portal;

/** The backdrop: a press on it closes the dialog, which the primitive doesn't do by itself. */
export function AlertDialogOverlay({
  className,
  ...props
}: ComponentProps<typeof Primitive.Overlay>) {
  const close = useContext(CloseContext);
  return (
    <Primitive.Overlay
      data-slot="alert-dialog-overlay"
      className={cn("backdrop-motion fixed inset-0 bg-overlay/60", className)}
      onClick={(event) => {
        // React would hand the press on to what the dialog stands in.
        event.stopPropagation();
        close();
      }}
      {...props}
    />
  );
}

type AlertDialogContentProps = ComponentProps<typeof Primitive.Content> & {
  size?: "default" | "sm";
};

export function AlertDialogContent({
  size = "default",
  className,
  style,
  children,
  ...props
}: AlertDialogContentProps) {
  const isSheet = useWindowSizeClass() === "compact";
  const level = useOverlayLevel("popup");
  return (
    <AlertDialogPortal>
      <AlertDialogOverlay style={{ zIndex: level }} />
      <Primitive.Content
        data-slot="alert-dialog-content"
        data-size={size}
        data-sheet={isSheet || undefined}
        className={cn(
          "group/alert fixed flex flex-col overflow-hidden bg-popover [--on:hsl(var(--popover))] px-5 pt-5 text-popover-foreground shadow-dialog inset-ring-1 inset-ring-island-edge/70 outline-hidden",
          isSheet
            ? "sheet-motion inset-x-0 bottom-(--kb-h) max-h-[calc(var(--app-h)*0.92)] rounded-t-[28px]"
            : "popup-motion inset-x-0 top-0 bottom-(--kb-h) m-auto h-fit max-h-[calc(var(--app-h)*0.85)] w-[calc(100%-2rem)] max-w-80 rounded-stage data-[size=default]:sm:max-w-96",
          className,
        )}
        style={{ ...style, zIndex: level }}
        onContextMenu={(event) => event.stopPropagation()}
        onCloseAutoFocus={(event) => {
          event.preventDefault();
          returnFocus(event.currentTarget as Element);
        }}
        {...props}
      >
        {isSheet && (
          <Primitive.Cancel asChild>
            <CloseButton className="top-3 right-3" />
          </Primitive.Cancel>
        )}
        <OverlayLayer level={level}>{children}</OverlayLayer>
      </Primitive.Content>
    </AlertDialogPortal>
  );
}

export function AlertDialogHeader({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      data-slot="alert-dialog-header"
      className={cn(
        "flex min-h-0 flex-col gap-1 overflow-y-auto text-center group-data-[size=default]/alert:text-left",
        "group-data-sheet/alert:pr-10 group-data-sheet/alert:text-left",
        className,
      )}
      {...props}
    />
  );
}

/** The strip with the buttons at the bottom of the panel. */
export function AlertDialogFooter({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      data-slot="alert-dialog-footer"
      className={cn(
        "-mx-5 mt-5 flex shrink-0 flex-col-reverse gap-2 border-border border-t bg-background/45 p-3",
        "group-data-sheet/alert:pb-[max(0.75rem,var(--safe-bottom))]",
        "sm:flex-row sm:justify-end group-data-[size=sm]/alert:sm:grid group-data-[size=sm]/alert:sm:grid-cols-2",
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
      className={cn("font-bold font-title text-base", className)}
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
      className={cn("text-muted-foreground text-sm [&_a]:underline", className)}
      {...props}
    />
  );
}

/** The confirming button: closes the dialog after its click handler. */
export function AlertDialogAction(props: ButtonProps) {
  return (
    <Primitive.Action asChild>
      <Button data-slot="alert-dialog-action" {...props} />
    </Primitive.Action>
  );
}

export function AlertDialogCancel({ variant = "outline", ...props }: ButtonProps) {
  return (
    <Primitive.Cancel asChild>
      <Button data-slot="alert-dialog-cancel" variant={variant} {...props} />
    </Primitive.Cancel>
  );
}
