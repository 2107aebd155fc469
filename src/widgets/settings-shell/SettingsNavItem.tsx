/*
 * Draws one settings entry as a button, in a low form for the column beside the page and a taller
 * one for the compact list. Both only choose sizes and pass everything else to a shared button,
 * which handles colours, count and entries that are still to come.
 */
import { ChevronRight } from "lucide-react";
import type { ComponentProps } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { CountBadge } from "@/ui/controls/Badge";
import { focusRing } from "@/ui/controls/styles";
import { ComingSoonItem } from "./ComingSoon";
import type { SettingsNavEntry } from "./nav-entry";

type ItemProps = ComponentProps<"button"> & {
  entry: SettingsNavEntry;
  /** Its page stands beside the list. */
  active?: boolean;
};

/** An entry of the list beside the page. */
export function SettingsNavItem({ className, ...props }: ItemProps) {
  // The caller's className comes last in cn, so it can override the size.
  return <EntryButton className={cn("h-10 rounded-lg text-sm", className)} {...props} />;
}

/** An entry of the list that gives way to the page. */
export function SettingsNavRow({ className, ...props }: Omit<ItemProps, "active">) {
  // The arrow promises a page, so an entry that is still to come has none.
  return (
    <EntryButton
      className={cn("h-12 pl-4 text-base first:rounded-t-2xl last:rounded-b-2xl", className)}
      {...props}
    >
      {!props.entry.comingSoon && <ChevronRight className="size-4! text-muted-foreground!" />}
    </EntryButton>
  );
}

/**
 * The aria-current set here is what the settings dialog looks for when it opens, to focus the
 * active entry. An entry still to come is disabled and shows a "soon" badge instead of its count;
 * for others ComingSoonItem adds no wrapper.
 */
function EntryButton({ entry, active = false, className, children, ...props }: ItemProps) {
  const translate = useTranslate();
  const { label, icon: Icon, comingSoon = false, destructive = false, badge = 0 } = entry;
  return (
    <ComingSoonItem active={comingSoon} label={translate("ulmera.common.comingSoon")}>
      <button
        type="button"
        data-slot="settings-nav-entry"
        aria-current={active ? "page" : undefined}
        disabled={comingSoon}
        className={cn(
          "flex w-full min-w-0 items-center gap-3 px-3 text-left font-semibold transition-colors duration-150 [&>svg]:size-5 [&>svg]:shrink-0",
          !active && "hover:bg-tint-hover active:bg-tint-pressed",
          destructive ? "text-destructive-text" : "[&>svg]:text-muted-foreground",
          active && destructive && "bg-destructive-soft",
          active && !destructive && "bg-primary text-primary-foreground [&>svg]:text-inherit",
          comingSoon && "pointer-events-none text-muted-foreground",
          focusRing,
          className,
        )}
        {...props}
      >
        {Icon && <Icon />}
        <span className="line-clamp-2 min-w-0 flex-1 break-words leading-tight">{label}</span>
        {!comingSoon && <NavCountBadge count={badge} active={active} />}
        {children}
      </button>
    </ComingSoonItem>
  );
}

/**
 * An active entry has the primary colour as its ground, so the badge swaps the two colours to
 * stand out.
 */
function NavCountBadge({ count, active }: { count: number; active: boolean }) {
  return (
    <CountBadge count={count} className={cn(active && "bg-primary-foreground text-primary")} />
  );
}
