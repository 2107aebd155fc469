import { type ReactNode, useId, useState } from "react";
import { cn } from "@/ui/cn";
import { useHistoryLayer } from "../history/use-history-layer";
import { DialogCornerButton } from "./Dialog";
import { DrawerCloseButton } from "./Drawer";
import { PageDialogContext, ResponsiveDialogContext, useDialogState } from "./dialog-context";
import { OverlayPanel, type OverlayPanelProps, OverlayRoot } from "./OverlayPanel";
import { PageHeader } from "./PageHeader";
import { useWindowSizeClass } from "./window-size-class";

type ResponsiveDialogProps = {
  open: boolean;
  /** Without it the user can't close the dialog. */
  onOpenChange?: (open: boolean) => void;
  /** The dialog has an address of its own: the router handles Back. */
  hasAddress?: boolean;
  children: ReactNode;
};

/** A centred dialog, or a bottom sheet in a compact window. */
export function ResponsiveDialog({
  open,
  onOpenChange,
  hasAddress = false,
  children,
}: ResponsiveDialogProps) {
  const isSheet = useWindowSizeClass() === "compact";
  const formId = useId();
  const close = () => onOpenChange?.(false);
  const dismissible = onOpenChange !== undefined;
  // In a wide window too: Back must not change what lies behind.
  useHistoryLayer(open && dismissible && !hasAddress, close, "dialog");
  return (
    <OverlayRoot open={open} onOpenChange={onOpenChange}>
      <ResponsiveDialogContext value={{ isSheet, dismissible, close, formId }}>
        {children}
      </ResponsiveDialogContext>
    </OverlayRoot>
  );
}

type ResponsiveDialogContentProps = Omit<OverlayPanelProps, "form"> & {
  /** Styles of the sheet form only. */
  sheetClassName?: string;
  showCloseButton?: boolean;
  /** In a compact window a page that fills the screen, with a header bar. */
  fullscreen?: boolean;
  /** The page's content begins beneath its header. */
  pageHero?: boolean;
  /** Without a title the header takes that of `DialogTitle`. */
  pageTitle?: ReactNode;
  pageSubtitle?: ReactNode;
  /** Without an action the header takes `DialogSubmit` or `DialogAction`. */
  pageAction?: ReactNode;
  /** What the header's back button does instead of closing. */
  pageOnBack?: () => void;
  /** Opening focuses the panel instead of its first field, so that no keyboard comes up. */
  shouldFocusContent?: boolean;
};

export function ResponsiveDialogContent({
  sheetClassName,
  showCloseButton = true,
  fullscreen = false,
  pageHero = false,
  pageTitle,
  pageSubtitle,
  pageAction,
  pageOnBack,
  shouldFocusContent = false,
  onOpenAutoFocus,
  className,
  children,
  ...props
}: ResponsiveDialogContentProps) {
  const { isSheet, dismissible, close } = useDialogState();
  const [titleSlot, setTitleSlot] = useState<HTMLElement | null>(null);
  const [actionSlot, setActionSlot] = useState<HTMLElement | null>(null);
  const isPage = isSheet && fullscreen;
  const page = isPage ? { isPage, titleSlot, actionSlot } : { isPage };
  const focusContent = (event: Event) => {
    onOpenAutoFocus?.(event);
    if (!shouldFocusContent) return;
    event.preventDefault();
    (event.currentTarget as HTMLElement).focus();
  };
  return (
    <OverlayPanel
      // The name of a page that has no `DialogTitle`.
      aria-label={typeof pageTitle === "string" ? pageTitle : undefined}
      {...props}
      form={isPage ? "page" : isSheet ? "sheet" : "dialog"}
      onOpenAutoFocus={focusContent}
      className={cn(
        !isSheet && "max-h-[calc(var(--app-h)*0.85)] overflow-hidden",
        className,
        isSheet && !isPage && sheetClassName,
      )}
    >
      {isPage && (
        <PageHeader
          title={pageTitle ?? <span ref={setTitleSlot} aria-hidden="true" />}
          subtitle={pageSubtitle}
          onBack={dismissible ? (pageOnBack ?? close) : undefined}
          action={pageAction ?? <span ref={setActionSlot} className="min-w-10 shrink-0" />}
          className={cn(
            "h-(--page-header-h) pt-(--safe-top)",
            pageHero && "absolute inset-x-0 top-0 z-10 border-transparent",
          )}
        />
      )}
      <PageDialogContext value={page}>
        {/* Always there: a window that changes its size must not lose what was typed. */}
        <div
          data-slot={isPage ? "dialog-page-body" : undefined}
          className={
            isPage
              ? cn(
                  "flex min-h-0 flex-1 flex-col gap-4 p-5 pb-[calc(1.25rem+var(--safe-bottom))]",
                  sheetClassName,
                )
              : "contents"
          }
        >
          {children}
        </div>
      </PageDialogContext>
      {showCloseButton && !isPage && (isSheet ? <DrawerCloseButton /> : <DialogCornerButton />)}
    </OverlayPanel>
  );
}
