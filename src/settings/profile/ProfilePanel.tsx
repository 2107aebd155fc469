import type { ReactNode } from "react";
import { cn } from "@/ui/cn";
import { Spinner } from "@/ui/controls/Spinner";
import { DialogTitle } from "@/ui/overlays/DialogParts";
import { useDialogState } from "@/ui/overlays/dialog-context";
import { ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";

type Props = {
  title: string;
  /** Nothing else on the card says whose it is. */
  isTitleShown?: boolean;
  /** The picture and the name; they reach under the header of a phone's page. */
  hero?: ReactNode;
  /** The person isn't known yet. */
  isLoading?: boolean;
  children: ReactNode;
  /** Stands below what scrolls. */
  footer?: ReactNode;
  /** Without it Back closes the card. */
  onBack?: () => void;
  /** The content scrolls by itself, from edge to edge. */
  isBare?: boolean;
};

/** The frame of every side of the profile card. */
export function ProfilePanel({
  title,
  isTitleShown = false,
  hero,
  isLoading = false,
  children,
  footer,
  onBack,
  isBare = false,
}: Props) {
  const { isSheet } = useDialogState();
  return (
    <ResponsiveDialogContent
      fullscreen
      pageHero={!!hero}
      pageOnBack={onBack}
      shouldFocusContent
      aria-describedby={undefined}
      className={cn(!isSheet && "gap-0 p-0 sm:max-w-[26rem]")}
      sheetClassName="gap-0 p-0"
    >
      <DialogTitle className={isTitleShown ? "truncate pt-4 pr-14 pl-5" : "sr-only"}>
        {title}
      </DialogTitle>
      {isBare ? (
        children
      ) : (
        <div
          className={cn(
            "flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto overscroll-contain px-5 pb-4",
            isSheet && hero && "pt-[calc(var(--page-header-h)-0.5rem)]",
            !hero && (isTitleShown ? "pt-3" : "pt-5"),
          )}
        >
          {hero}
          {isLoading ? <Spinner className="m-auto my-12 size-6" /> : children}
        </div>
      )}
      {footer && (
        <div className="flex shrink-0 flex-col gap-2 border-border border-t px-5 py-3 in-data-sheet:pb-[max(0.75rem,var(--safe-bottom))]">
          {footer}
        </div>
      )}
    </ResponsiveDialogContent>
  );
}
