import { X } from "lucide-react";
import { type ReactNode, useEffect, useRef } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { DialogTitle } from "@/ui/overlays/DialogParts";
import { PageHeader } from "@/ui/overlays/PageHeader";

type Props = {
  /** The name of the whole dialog, when nothing else on screen says it. */
  dialogTitle?: string;
  /** The name of the page; one that isn't in the list has none. */
  title?: string;
  /** Leads to the list; the page fills the screen. */
  onBack?: () => void;
  close: () => void;
  compactAction?: ReactNode;
  children: ReactNode;
};

/** The chosen page under its header. */
export function PageColumn({ dialogTitle, title, onBack, close, compactAction, children }: Props) {
  const translate = useTranslate();
  const column = useRef<HTMLElement>(null);
  const isAlone = onBack !== undefined;
  useEffect(() => {
    // The row that led here is gone: reading goes on with the page.
    if (isAlone && document.activeElement === document.body) {
      column.current?.focus({ preventScroll: true });
    }
  }, [isAlone]);

  const closeButton = (
    <IconButton icon={<X />} aria-label={translate("common.actions.close")} onClick={close} />
  );
  return (
    <section
      ref={column}
      tabIndex={-1}
      aria-label={title}
      data-slot="settings-page"
      className="flex min-h-0 min-w-0 flex-1 flex-col outline-hidden"
    >
      {dialogTitle && <DialogTitle className="sr-only">{dialogTitle}</DialogTitle>}
      {onBack ? (
        <PageHeader
          title={title}
          onBack={onBack}
          action={compactAction ?? closeButton}
          className="h-(--page-header-h) pt-(--safe-top)"
        />
      ) : (
        <header className="flex h-16 shrink-0 items-center gap-3 pr-3 pl-[28px]">
          <h2 className="min-w-0 flex-1 truncate font-bold font-title text-lg tracking-tight">
            {title}
          </h2>
          {closeButton}
        </header>
      )}
      <div
        data-slot="settings-page-body"
        className={cn(
          "min-h-0 flex-1 overflow-y-auto overscroll-contain",
          onBack ? "px-[16px] pt-4 pb-[calc(1.75rem+var(--safe-bottom))]" : "px-[28px] pt-1 pb-7",
        )}
      >
        {children}
      </div>
    </section>
  );
}
