/*
 * Draws the groups of settings entries with a title above and an optional footer below, in one of
 * two forms. The compact form fills the screen with tall rows and a back button; the other is a
 * narrow column beside the page that marks the active entry. Both report a click by the id of the
 * entry and keep no state of their own.
 */
import type { ReactNode } from "react";
import { cn } from "@/ui/cn";
import { DialogTitle } from "@/ui/overlays/DialogParts";
import { PageHeader } from "@/ui/overlays/PageHeader";
import type { SettingsNavGroup } from "./nav-entry";
import { SettingsNavItem, SettingsNavRow } from "./SettingsNavItem";

type Props = {
  title: string;
  subtitle?: string;
  groups: readonly SettingsNavGroup[];
  /**
   * In the wide form this entry is highlighted. In the compact form it only tells which row gets
   * the focus on return, so that keyboard users go on where they left.
   */
  activeId: string;
  onSelectId: (id: string) => void;
  /**
   * Stands outside the scrolling part, so it stays in view under a long list.
   */
  footer?: ReactNode;
  /** The list fills the screen. */
  isCompact: boolean;
  /** The user comes back from a page. */
  isReturn: boolean;
  /**
   * In the compact form the back button calls it, as there is nothing before the list to go back
   * to.
   */
  close: () => void;
};

/** The list of pages. */
export function NavColumn({
  title,
  subtitle,
  groups,
  activeId,
  onSelectId,
  footer,
  isCompact,
  isReturn,
  close,
}: Props) {
  // Without min-h-0 the flex children would grow with their content instead of letting the list
  // scroll. In the wide form a group without a label begins with a line; for the first group it is
  // invisible but keeps its space.
  return (
    <nav
      data-slot="settings-nav"
      className={cn(
        "flex min-h-0 flex-col",
        isCompact ? "flex-1 pb-(--safe-bottom)" : "w-[280px] shrink-0 bg-background/55",
      )}
    >
      {isCompact ? (
        <PageHeader
          title={<DialogTitle className="truncate text-base tracking-normal">{title}</DialogTitle>}
          subtitle={subtitle}
          onBack={close}
          className="h-(--page-header-h) pt-(--safe-top)"
        />
      ) : (
        <header className="px-6 pt-6 pb-1 text-muted-foreground text-xs">
          <DialogTitle className="truncate font-sans text-xs uppercase tracking-[0.06em]">
            {title}
          </DialogTitle>
          {subtitle && <p className="truncate">{subtitle}</p>}
        </header>
      )}
      <div
        className={cn(
          "min-h-0 flex-1 overflow-y-auto overscroll-contain pb-3",
          isCompact ? "px-4" : "px-3",
        )}
      >
        {groups.map(({ id, label, items }) =>
          isCompact ? (
            <div key={id} className="pt-3">
              {label && (
                <h3 className="truncate px-4 pb-1 font-bold text-muted-foreground text-xs uppercase tracking-wider">
                  {label}
                </h3>
              )}
              <div className="divide-y divide-foreground/7 rounded-2xl bg-tint-rest">
                {items.map((entry) => (
                  <SettingsNavRow
                    key={entry.id}
                    entry={entry}
                    autoFocus={isReturn && entry.id === activeId}
                    onClick={() => onSelectId(entry.id)}
                  />
                ))}
              </div>
            </div>
          ) : (
            <div key={id} className="group/nav">
              {label ? (
                <h3 className="truncate px-3 pt-3.5 pb-1 font-semibold text-muted-foreground text-xs">
                  {label}
                </h3>
              ) : (
                <hr className="mx-2.5 my-2 border-border group-first/nav:invisible" />
              )}
              {items.map((entry) => (
                <SettingsNavItem
                  key={entry.id}
                  entry={entry}
                  active={entry.id === activeId}
                  onClick={() => onSelectId(entry.id)}
                />
              ))}
            </div>
          ),
        )}
      </div>
      {footer && <div className="shrink-0 p-3">{footer}</div>}
    </nav>
  );
}
