import "./motion.css";
import { Dialog as Primitive } from "radix-ui";
import {
  type AnimationEvent,
  type ComponentProps,
  createContext,
  type ReactNode,
  useContext,
} from "react";
import { createPortal } from "react-dom";
import { cn } from "@/ui/cn";
import { keepOpenForAbove } from "./above-dialogs";
import { returnFocus } from "./focus-trail";
import { OverlayLayer, useOverlayLevel } from "./overlay-level";
import { useSheetDrag } from "./use-sheet-drag";

const CloseContext = createContext<(() => void) | undefined>(undefined);

/** Closes the overlay around the component; absent when the user can't close it. */
export const useOverlayClose = () => useContext(CloseContext);

export type OverlayRootProps = {
  open: boolean;
  /** Without it the user can't close the overlay. */
  onOpenChange?: (open: boolean) => void;
  children: ReactNode;
};

export function OverlayRoot({ open, onOpenChange, children }: OverlayRootProps) {
  return (
    <Primitive.Root open={open} onOpenChange={onOpenChange}>
      <CloseContext value={onOpenChange && (() => onOpenChange(false))}>{children}</CloseContext>
    </Primitive.Root>
  );
}

export type OverlayForm = "dialog" | "sheet" | "page";

export type OverlayPanelProps = ComponentProps<typeof Primitive.Content> & { form: OverlayForm };

const formStyles: Record<OverlayForm, string> = {
  dialog:
    "popup-motion inset-x-0 top-0 bottom-(--kb-h) m-auto h-fit w-[calc(100%-2rem)] rounded-stage p-5 sm:max-w-96",
  sheet:
    "sheet-motion inset-x-0 bottom-(--kb-h) max-h-[min(var(--app-h)*0.92,var(--app-h)-6rem)] rounded-t-[28px] px-5 pt-8 pb-[calc(1.25rem+var(--safe-bottom))]",
  page: "sheet-motion gap-0 inset-ring-0 inset-x-0 bottom-(--kb-h) h-[calc(var(--app-h)-var(--titlebar-h))]",
};

/**
 * The panel of every modal overlay with its backdrop. All forms are one element, so that a window
 * that changes its size keeps what was typed into the panel.
 */
export function OverlayPanel({
  form,
  className,
  style,
  onInteractOutside,
  onCloseAutoFocus,
  children,
  ...props
}: OverlayPanelProps) {
  const level = useOverlayLevel(form === "dialog" ? "popup" : "sheet");
  const close = useOverlayClose();
  const drag = useSheetDrag(form === "sheet" ? close : undefined);
  // One portal for both: a panel that opens again while it leaves stays above its new backdrop.
  return createPortal(
    <>
      <OverlayBackdrop style={{ zIndex: level }} />
      <Primitive.Content
        asChild
        data-slot={form === "dialog" ? "dialog-content" : "drawer-content"}
        // Controls are larger in it.
        data-sheet={form === "dialog" ? undefined : ""}
        // React hands events on to what opened the dialog: a chat's menu must not open over it.
        onContextMenu={(event) => event.stopPropagation()}
        {...props}
        onInteractOutside={(event) => {
          onInteractOutside?.(event);
          keepOpenForAbove(event);
        }}
        onCloseAutoFocus={(event) => {
          onCloseAutoFocus?.(event);
          if (event.defaultPrevented) return;
          event.preventDefault();
          returnFocus(event.currentTarget as Element);
        }}
      >
        <div
          {...drag}
          style={{ ...style, zIndex: level }}
          className={cn(
            "fixed flex flex-col gap-4 bg-popover [--on:hsl(var(--popover))] text-popover-foreground inset-ring-1 inset-ring-island-edge/70 shadow-dialog outline-hidden",
            formStyles[form],
            className,
          )}
        >
          {form === "sheet" && close && <Handle />}
          <OverlayLayer level={level}>{children}</OverlayLayer>
        </div>
      </Primitive.Content>
    </>,
    document.body,
  );
}

/** An entry of a menu opens a dialog: the page stays dark while one sheet goes and the other comes. */
function relieve({ currentTarget: backdrop }: AnimationEvent<HTMLElement>): void {
  const leaving = document.querySelector("[data-slot=overlay-backdrop][data-state=closed]");
  if (leaving && backdrop.dataset.state === "open") backdrop.dataset.relief = "";
}

/**
 * A press on it closes the overlay and nothing else: it mustn't press what the overlay stands in. The
 * title bar is the window's, and stays as it is.
 */
export function OverlayBackdrop({ className, ...props }: ComponentProps<typeof Primitive.Overlay>) {
  return (
    <Primitive.Overlay
      onAnimationStart={relieve}
      data-slot="overlay-backdrop"
      className={cn(
        "backdrop-motion fixed inset-0 top-(--titlebar-h) bg-overlay/60",
        // Over another one it only sets that overlay back: the page is dark already.
        "[[data-slot=overlay-backdrop][data-state=open]~&]:bg-overlay/30",
        className,
      )}
      onClick={(event) => event.stopPropagation()}
      {...props}
    />
  );
}

/** The grabber, with room around it for a finger or a mouse. */
function Handle() {
  return (
    <div
      data-slot="drawer-handle"
      className="absolute inset-x-0 top-0 z-1 flex h-8 cursor-grab touch-none justify-center pt-4"
    >
      <div className="h-1 w-25 rounded-full bg-foreground/18" />
    </div>
  );
}
